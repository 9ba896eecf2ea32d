// Two layers of fog whose density decreases with height, and volumetric fog near the camera. Heights and lengths of the layers
// are in centimeters. Include Camera.glsl first.
layout(std140) uniform HeightFog
{
    // First layer: density at the camera, falloff as an exponent of 2; the maximum camera height; the start distance.
    vec4 ExponentialFogParameters;
    vec4 ExponentialFogParameters2; // the density at the camera and the falloff of the second layer; its density and height
    // The density and height of the first layer; the camera height for the calculation; the end distance, or 0.
    vec4 ExponentialFogParameters3;
    vec4 ExponentialFogColorParameter; // a: the minimum transmittance
    vec4 InscatteringLightDirection; // the direction to the sun; w: the start distance of the sun's glow
    vec4 FogDirectionalInscatteringColor; // a: the exponent of the glow
    vec4 AtmosphereLightIlluminanceOnGroundPostTransmittance;
    float SkyAtmosphereHeightFogContribution;

    // The volumetric fog near the camera. It is used if the switch ApplyVolumetricFog is enabled.
    float VolumetricFogMaxDistance; // in meters
    vec4 GridZParams; // scale and offset of the distance within the logarithm, and the scale of the logarithm
    vec4 GridSize;
    vec4 SVPosToVolumeUV;
};

uniform sampler2D DistantSkyLightLutTexture; // the average sky light in a single texel
uniform sampler3D IntegratedLightScattering; // the fog between the camera and the center of each cell

// Returns the position in the volume, from 0 to 1, for a clip space position.
vec3 VolumePosition(vec4 clip)
{
    vec2 pixel = (clip.xy / clip.w * 0.5 + 0.5) * _ScreenSize.xy;
    float slice = log2(max(clip.w * GridZParams.x + GridZParams.y, 1.0)) * GridZParams.z;
    return vec3(pixel * SVPosToVolumeUV.xy, slice / GridSize.z);
}

// Values that are constant over the screen. A pass can compute them once.
struct HeightFogValues
{
    vec4 layers; // the densities of both layers at the camera, and their falloffs
    // The start distance, the end distance or 0, the height of the camera above its maximum, and the minimum transmittance.
    vec4 limits;
    vec4 toSun; // w: the start distance of the glow
    vec4 glow; // a: the exponent of the glow
    vec3 light;
};

HeightFogValues ReadHeightFog()
{
    HeightFogValues fog;
    fog.layers = vec4(ExponentialFogParameters.x, ExponentialFogParameters2.x, ExponentialFogParameters.y,
        ExponentialFogParameters2.y);
    float above = max(_WorldSpaceCameraPos.y * 100.0 - ExponentialFogParameters3.z, 0.0);
    fog.limits = vec4(ExponentialFogParameters.w, ExponentialFogParameters3.w, above, ExponentialFogColorParameter.a);
    fog.toSun = InscatteringLightDirection;
    // Fog scatters light from the sky and the sun in all directions. The sun contributes 0.1 of its intensity, spread over the
    // directions.
    vec3 sun = AtmosphereLightIlluminanceOnGroundPostTransmittance.rgb;
    vec3 around = texelFetch(DistantSkyLightLutTexture, ivec2(0), 0).rgb + sun * (0.1 / 4.0);
    fog.light = ExponentialFogColorParameter.rgb + around * SkyAtmosphereHeightFogContribution;
    vec3 glow = FogDirectionalInscatteringColor.rgb * sun / max(dot(sun, vec3(0.3, 0.59, 0.11)), 1e-6) / (4.0 * 3.1415927);
    fog.glow = vec4(glow, FogDirectionalInscatteringColor.a);
    return fog;
}

const float FarthestEnd = 9e5; // the maximum end distance of the fog

// Returns the fog in a direction up to a distance in meters. rgb: the light of the fog, a: its transmittance.
vec4 HeightFogAlong(vec3 direction, float meters, HeightFogValues fog)
{
    float distance = max(meters * 100.0, 1e-3);
    float inverseDistance = 1.0 / distance;
    float rise = direction.y * distance;
    float startDistance = fog.limits.x;
    vec4 near = vec4(0.0, 0.0, 0.0, 1.0);
#ifdef ApplyVolumetricFog
    if (ApplyVolumetricFog)
    {
        vec4 clip = nbrp_MatrixNoJitterVP * vec4(_WorldSpaceCameraPos.xyz + direction * meters, 1.0);
        float volumeFraction = min(VolumetricFogMaxDistance / max(clip.w, 1e-3), 1.0);
        near = textureLod(IntegratedLightScattering, VolumePosition(clip * volumeFraction), 0.0);
        startDistance = max(startDistance, distance * volumeFraction);
    }
#endif

    // A camera far above the fog is treated as if it were at the maximum height.
    float above = fog.limits.z;
    float clear = above / max(max(-rise, above), 1e-3);
    float start = clamp(max(startDistance * inverseDistance, clear), 0.0, 1.0);
    vec2 falloffs = fog.layers.zw * rise;
    vec2 density = fog.layers.xy * exp2(min(-falloffs * (start - clear), 100.0));
    vec2 halvings = max(falloffs * (1.0 - start), -100.0);
    vec2 mean = mix((1.0 - exp2(-halvings)) / (halvings * 0.6931472), 1.0 - 0.3465736 * halvings,
        lessThan(abs(halvings), vec2(0.01)));
    float depth = min(dot(density, mean), 1e4) * distance * (1.0 - start);
    // While the camera enters a volume with an end distance, the blended end distance decreases from a very large value. The
    // fog beyond it fades out at the same time.
    float endFade = fog.limits.y > 0.0 && distance > fog.limits.y ? max(1.0 - FarthestEnd / fog.limits.y, 0.0) : 1.0;

    float cosine = max(dot(direction, fog.toSun.xyz), 1e-4);
    float glowOpacity = 1.0 - exp(-depth * max(1.0 - fog.toSun.w * inverseDistance, 0.0));
    float transmittance = mix(1.0, max(exp(-depth), fog.limits.w), endFade);
    vec3 light = fog.light * (1.0 - transmittance)
        + fog.glow.rgb * (pow(cosine, fog.glow.a) * min(glowOpacity, 1.0 - transmittance));
    return vec4(near.rgb + light * near.a, near.a * transmittance);
}

// Returns the height fog along a vector from the camera.
vec4 HeightFogTo(vec3 ray)
{
    float distance = max(length(ray), 1e-5);
    return HeightFogAlong(ray / distance, distance, ReadHeightFog());
}
