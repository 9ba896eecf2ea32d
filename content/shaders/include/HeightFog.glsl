// Two layers of fog that are thicker further down, and the fog near the eye that is worked out cell by cell. Heights and lengths of the
// layers are in centimetres. Needs Camera.glsl before it.
layout(std140) uniform HeightFog
{
    vec4 ExponentialFogParameters; // density of the first layer at the eye, halvings on each unit up, greatest height of the eye, start
    vec4 ExponentialFogParameters2; // the same two of the second layer; its density and its height
    vec4 ExponentialFogParameters3; // density and height of the first layer; the height that the eye counts with; where fog ends, or 0
    vec4 ExponentialFogColorParameter; // a: the least share of light that comes through
    vec4 InscatteringLightDirection; // to the sun; from where on the fog glows around it
    vec4 FogDirectionalInscatteringColor; // a: how narrow that glow is
    vec4 AtmosphereLightIlluminanceOnGroundPostTransmittance;
    float SkyAtmosphereHeightFogContribution;

    // The cells near the eye, where the switch ApplyVolumetricFog is on.
    float VolumetricFogMaxDistance; // in metres
    vec4 GridZParams; // scale and offset of a distance within the logarithm, scale of that
    vec4 GridSize;
    vec4 SVPosToVolumeUV;
};

uniform sampler2D DistantSkyLightLutTexture; // the mean light of the sky, in one texel
uniform sampler3D IntegratedLightScattering; // what there is from the eye to the middle of each cell

// Where a place in the world lies among the cells, 0 to 1, by its place on the screen.
vec3 PlaceInVolume(vec4 seen)
{
    vec2 pixel = (seen.xy / seen.w * 0.5 + 0.5) * _ScreenSize.xy;
    float slice = log2(max(seen.w * GridZParams.x + GridZParams.y, 1.0)) * GridZParams.z;
    return vec3(pixel * SVPosToVolumeUV.xy, slice / GridSize.z);
}

// What is the same for the whole picture: reckoned with once, where a pass can do so.
struct HeightFogValues
{
    vec4 layers; // their densities at the eye and their halvings on each unit up
    vec4 reach; // where fog starts; where it ends, or 0; how far the eye is above the height that it counts with; the least light that is left
    vec4 toSun; // from where on the fog glows around it
    vec4 glow; // a: how narrow it is
    vec3 light;
};

HeightFogValues ReadHeightFog()
{
    HeightFogValues fog;
    fog.layers = vec4(ExponentialFogParameters.x, ExponentialFogParameters2.x, ExponentialFogParameters.y, ExponentialFogParameters2.y);
    float above = max(_WorldSpaceCameraPos.y * 100.0 - ExponentialFogParameters3.z, 0.0);
    fog.reach = vec4(ExponentialFogParameters.w, ExponentialFogParameters3.w, above, ExponentialFogColorParameter.a);
    fog.toSun = InscatteringLightDirection;
    // Fog sends the light of the sky and the sun on to all sides; the sun's is 10 times as strong as it makes surfaces bright.
    vec3 sun = AtmosphereLightIlluminanceOnGroundPostTransmittance.rgb;
    vec3 around = texelFetch(DistantSkyLightLutTexture, ivec2(0), 0).rgb + sun * (0.1 / 4.0);
    fog.light = ExponentialFogColorParameter.rgb + around * SkyAtmosphereHeightFogContribution;
    vec3 glow = FogDirectionalInscatteringColor.rgb * sun / max(dot(sun, vec3(0.3, 0.59, 0.11)), 1e-6) / (4.0 * 3.1415927);
    fog.glow = vec4(glow, FogDirectionalInscatteringColor.a);
    return fog;
}

const float FarthestEnd = 9e5; // that fog can be set to

// The fog in a direction, up to a distance in metres: rgb its light, a the share of other light that it lets through.
vec4 HeightFogTowards(vec3 direction, float metres, HeightFogValues fog)
{
    float away = max(metres * 100.0, 1e-3);
    float share = 1.0 / away;
    float rise = direction.y * away;
    float from = fog.reach.x;
    vec4 near = vec4(0.0, 0.0, 0.0, 1.0);
#ifdef ApplyVolumetricFog
    if (ApplyVolumetricFog)
    {
        vec4 seen = nbrp_MatrixNoJitterVP * vec4(_WorldSpaceCameraPos.xyz + direction * metres, 1.0);
        float lit = min(VolumetricFogMaxDistance / max(seen.w, 1e-3), 1.0);
        near = textureLod(IntegratedLightScattering, PlaceInVolume(seen * lit), 0.0);
        from = max(from, away * lit);
    }
#endif

    // An eye far above the fog looks into it from a height from which on it counts.
    float above = fog.reach.z;
    float clear = above / max(max(-rise, above), 1e-3);
    float begin = clamp(max(from * share, clear), 0.0, 1.0);
    vec2 thins = fog.layers.zw * rise;
    vec2 density = fog.layers.xy * exp2(min(-thins * (begin - clear), 100.0));
    vec2 halvings = max(thins * (1.0 - begin), -100.0);
    vec2 mean = mix((1.0 - exp2(-halvings)) / (halvings * 0.6931472), 1.0 - 0.3465736 * halvings, lessThan(abs(halvings), vec2(0.01)));
    float depth = min(dot(density, mean), 1e4) * away * (1.0 - begin);
    // On the way into a volume the end comes from farther away. Meanwhile the fog before the sky fades.
    float there = fog.reach.y > 0.0 && away > fog.reach.y ? max(1.0 - FarthestEnd / fog.reach.y, 0.0) : 1.0;

    float towards = max(dot(direction, fog.toSun.xyz), 1e-4);
    float glowing = 1.0 - exp(-depth * max(1.0 - fog.toSun.w * share, 0.0));
    float left = mix(1.0, max(exp(-depth), fog.reach.w), there);
    vec3 light = fog.light * (1.0 - left) + fog.glow.rgb * (pow(towards, fog.glow.a) * min(glowing, 1.0 - left));
    return vec4(near.rgb + light * near.a, near.a * left);
}

// The same on a way from the eye.
vec4 HeightFogOn(vec3 way)
{
    float away = max(length(way), 1e-5);
    return HeightFogTowards(way / away, away, ReadHeightFog());
}
