// Atmosphere and fog between a surface and the camera. Everything that is drawn into the scene's color texture passes its light
// through ApplyAir, including transparent objects. Include Camera.glsl first.
#include "Lights.glsl"
#include "HeightFog.glsl"
#include "Clouds.glsl"

layout(std140) uniform Air
{
    vec4 _Haze; // rgb: the color of the haze; a: its absorption as an exponent of 2 per unit of distance, 0 for clear air
    vec4 _HazeGlow; // rgb: the additional haze color around the sun; a: the distance at which the haze starts

    // The fogs that are already drawn over the whole scene, for objects that are drawn after them. Zero: no fog, or not drawn
    // yet.
    vec4 g_SceneFog; // start distance, density, height above which the fog thins out, and height falloff
    vec4 g_SceneFogColor; // alpha: 0 if the fog does not cover the sky
    vec4 g_FogInscatterColor; // the color of the glow around a direction
    vec4 g_FogInscatterVector; // the direction of the glow, and its exponent
    // Start distance and length of the distance fog, start height and length of the low fog; a length of 0 disables it.
    vec4 _WeatherFog;
    vec4 _WeatherFogColor; // alpha: the opacity of the fog
    vec4 _WeatherClouds; // the scales and the current offsets of two cloud layers
    // The fraction of the land in cloud shadow, its darkness and softness; the exponent of the sun's glow in the fog.
    vec4 _WeatherShade;
    vec4 _FogClouds[3]; // screen position, distance and size of each fog cloud
    vec4 _FogCloudColors[3];
    float _FogIsLevel; // 1 if the fog does not thin out with height
    float _FogOfSky; // 1 if the fog has the colors of _FogSky
    float _HasHeightFog; // 1 if HeightFog.glsl is applied, too
};

// Disabled for opaque objects, over which the fogs are drawn later. Shaders without this switch are drawn after the fogs.
#ifndef IN_FOG
#define IN_FOG true
#endif

// Enabled while the fog has clouds or the colors of a sky.
#ifndef UNEVEN_AIR
#define UNEVEN_AIR false
#endif

// Enabled while clouds cast shadows.
#ifndef CLOUD_SHADE
#define CLOUD_SHADE false
#endif
uniform samplerCube _FogSky;
uniform sampler2D _WeatherCloudMap;

// Combines two air segments. In each, rgb is the light that the air adds and a is its transmittance.
vec4 CombineAir(vec4 near, vec4 far) { return vec4(near.rgb + far.rgb * near.a, near.a * far.a); }

// Returns the scene fog along a vector from the camera.
vec4 SceneFog(vec3 ray, vec3 color)
{
    float distance = length(ray);
    float rise = clamp(g_SceneFog.w * ray.y * (1.0 - _FogIsLevel), -4.0, 1e4);
    float meanDensity = abs(rise) < 0.001 ? 1.0 : (1.0 - exp2(-1.443 * rise)) / rise;
    float above = max(_WorldSpaceCameraPos.y - g_SceneFog.z, 0.0) * g_SceneFog.w;
    float transmittance = exp2(-1.443 * g_SceneFog.y * max(distance - g_SceneFog.x, 0.0) * meanDensity * exp2(-1.443 * above));
    float cosine = max(dot(ray, g_FogInscatterVector.xyz) / max(distance, 1e-4), 1e-4);
    return vec4((color + g_FogInscatterColor.rgb * pow(cosine, g_FogInscatterVector.w)) * (1.0 - transmittance), transmittance);
}

// Returns the fog color from a sky texture.
vec3 FogSkyColor(samplerCube sky, vec3 direction) { return textureLod(sky, direction, 3.0).rgb; }

// Returns the screen position from 0 to 1 and the view depth of a point, given as a vector from the camera.
vec3 ScreenPosition(vec3 ray)
{
    vec3 view = mat3(nbrp_MatrixV) * ray;
    vec2 position = view.xy * vec2(nbrp_MatrixP[0][0], nbrp_MatrixP[1][1]) / (_OrthoParams.w > 0.0 ? 1.0 : max(-view.z, 1e-4));
    return vec3(position * 0.5 + 0.5, -view.z);
}

// Returns a round fog cloud, which covers what is behind its center.
vec4 FogCloud(vec3 screenPosition, vec4 origin, vec4 tint)
{
    vec2 offset = (screenPosition.xy - origin.xy) * 2.0 / vec2(nbrp_MatrixP[0][0], nbrp_MatrixP[1][1]);
    offset *= _OrthoParams.w == 1.0 ? 1.0 : origin.z;
    float thickness = origin.z > 0.0 ? exp2(-4.0 * dot(offset, offset) / max(origin.w * origin.w, 1e-4)) : 0.0;
    float opacity = tint.a * thickness * clamp((screenPosition.z - origin.z) / max(origin.w, 1e-4) + 0.5, 0.0, 1.0);
    return vec4(tint.rgb * opacity, 1.0 - opacity);
}

// Returns distance fog and low fog along a vector from the camera. The exponent defines how narrow the sun's glow is.
vec4 WeatherFog(vec3 ray, vec4 fog, vec4 color, float exponent)
{
    float distance = length(ray);
    float cosine = max(dot(ray, _MainLightPosition.xyz) / max(distance, 1e-4), 1e-4);
    color.rgb += _MainLightColor.rgb * (0.15 * pow(cosine, 8.0 * exponent));
    float distanceFog = fog.y > 0.0 ? clamp((distance - fog.x) / fog.y, 0.0, 1.0) : 0.0;
    float lowFog = fog.w > 0.0 ? clamp((fog.z + fog.w - ray.y - _WorldSpaceCameraPos.y) / fog.w, 0.0, 1.0) : 0.0;
    float transmittance = (1.0 - distanceFog * distanceFog * (3.0 - 2.0 * distanceFog))
        * (1.0 - lowFog * (1.0 - exp2(-0.03 * distance)));
    transmittance = mix(1.0, transmittance, color.a);
    return vec4(color.rgb * (1.0 - transmittance), transmittance);
}

vec4 AirTo(vec3 position)
{
    vec3 ray = position - _WorldSpaceCameraPos.xyz;
    float distance = length(ray);
    float transmittance = exp2(max(distance - _HazeGlow.a, 0.0) * _Haze.a);
    float cosine = max(dot(ray, _MainLightPosition.xyz), 0.0) / max(distance, 1e-4);
    vec4 air = vec4((_Haze.rgb + _HazeGlow.rgb * (cosine * cosine * cosine)) * (1.0 - transmittance), transmittance);
    if (!IN_FOG)
        return air;
    vec3 tint = g_SceneFogColor.rgb;
    if (UNEVEN_AIR)
        tint *= mix(vec3(1.0), FogSkyColor(_FogSky, ray), _FogOfSky);
    air = CombineAir(SceneFog(ray, tint), air);
    if (UNEVEN_AIR)
        for (int i = 0; i < 3; i++)
            air = CombineAir(FogCloud(ScreenPosition(ray), _FogClouds[i], _FogCloudColors[i]), air);
    if (_HasHeightFog > 0.0)
        air = CombineAir(HeightFogTo(ray), air);
    air = CombineAir(WeatherFog(ray, _WeatherFog, _WeatherFogColor, _WeatherShade.w), air);
    if (CLOUD_SHADE)
        air.a *= CloudTransmittance(_WeatherCloudMap, position.xz, _WeatherClouds, _WeatherShade.xyz);
    return air;
}

vec3 ApplyAir(vec3 light, vec3 position)
{
    vec4 air = AirTo(position);
    return light * air.a + air.rgb;
}

// Passes light through the air for effects that are blended over the scene, which already contains the air behind them.
// "hidden" is the fraction of the background that the effect hides, 0 for a purely additive effect.
vec3 ApplyAir(vec3 light, vec3 hidden, vec3 position)
{
    vec4 air = AirTo(position);
    return light * air.a + air.rgb * hidden;
}

// Returns the "hidden" fraction for the blend factors of a material: 1 is One, 10 is OneMinusSrcAlpha. If the source is
// multiplied by its alpha, the light of the air is, too.
vec3 HiddenFraction(float alpha, float srcBlend, float dstBlend)
{
    return vec3(dstBlend == 1.0 ? 0.0 : dstBlend == 10.0 && srcBlend == 1.0 ? alpha : 1.0);
}
