// What the air between a thing and the eye does to the thing's light. All that is drawn into the picture of the scene sends its light
// through here, from its own place, transparent things as well. Needs Camera.glsl before it.
#include "Lights.glsl"
#include "HeightFog.glsl"
#include "Clouds.glsl"

layout(std140) uniform Air
{
    vec4 _Haze; // the light of the air itself; how fast other light is lost, as an exponent of 2 for each unit of the way. Zero: clear
    vec4 _HazeGlow; // light that the air adds to its own where one looks towards the sun; a: how far from the eye the haze begins

    // The fogs that lie over the whole picture already, for what is drawn on it later. Zero: no such fog, or not yet.
    vec4 g_SceneFog; // the distance from which on there is fog, its density, the height from which on it thins out, and how fast
    vec4 g_SceneFogColor; // alpha: 0 where the sky is free of it
    vec4 g_FogInscatterColor; // light that shows around a direction
    vec4 g_FogInscatterVector; // the direction, and how narrow the light is
    vec4 _WeatherFog; // distance and range over which fog closes in, height and range over which it thins out; a range of 0: none
    vec4 _WeatherFogColor; // alpha: how much of it there is
    vec4 _WeatherClouds; // scales of two layers of clouds, and how far each has come
    vec4 _WeatherShade; // the share of the land in their shadow, its darkness, its softness; how narrow the glow of the sun in the fog is
    vec4 _FogClouds[3]; // where they are in the picture, how far away, and how large
    vec4 _FogCloudColors[3];
    float _FogIsLevel; // 1: it does not thin out upwards
    float _FogOfSky; // 1: it has the colours of _FogSky
    float _HasHeightFog; // 1: that of HeightFog.glsl as well
};

// Off for solid things, over which the fogs are drawn later. Shaders that do not declare the switch are for things behind which they lie.
#ifndef IN_FOG
#define IN_FOG true
#endif

// On while the fog has clouds or the colours of a sky.
#ifndef UNEVEN_AIR
#define UNEVEN_AIR false
#endif

// On while clouds throw shadows.
#ifndef CLOUD_SHADE
#define CLOUD_SHADE false
#endif
uniform samplerCube _FogSky;
uniform sampler2D _WeatherCloudMap;

// All air is told in the same way. rgb: the light that it adds; a: the share of other light that it lets through.
vec4 Before(vec4 near, vec4 far) { return vec4(near.rgb + far.rgb * near.a, near.a * far.a); }

// The scene's fog on a way from the eye.
vec4 SceneFog(vec3 way, vec3 color)
{
    float away = length(way);
    float rise = clamp(g_SceneFog.w * way.y * (1.0 - _FogIsLevel), -4.0, 1e4);
    float thinned = abs(rise) < 0.001 ? 1.0 : (1.0 - exp2(-1.443 * rise)) / rise;
    float above = max(_WorldSpaceCameraPos.y - g_SceneFog.z, 0.0) * g_SceneFog.w;
    float left = exp2(-1.443 * g_SceneFog.y * max(away - g_SceneFog.x, 0.0) * thinned * exp2(-1.443 * above));
    float along = max(dot(way, g_FogInscatterVector.xyz) / max(away, 1e-4), 1e-4);
    return vec4((color + g_FogInscatterColor.rgb * pow(along, g_FogInscatterVector.w)) * (1.0 - left), left);
}

// The light of the fog that has the colours of a sky.
vec3 SkyInFog(samplerCube sky, vec3 way) { return textureLod(sky, way, 3.0).rgb; }

// What the camera sees at the end of a way from the eye: where it is in the picture, and how far away.
vec3 SeenAt(vec3 way)
{
    vec3 view = mat3(nbrp_MatrixV) * way;
    vec2 place = view.xy * vec2(nbrp_MatrixP[0][0], nbrp_MatrixP[1][1]) / (_OrthoParams.w > 0.0 ? 1.0 : max(-view.z, 1e-4));
    return vec3(place * 0.5 + 0.5, -view.z);
}

// A round cloud of fog that covers what lies behind its middle.
vec4 CloudBefore(vec3 seen, vec4 origin, vec4 tint)
{
    vec2 beside = (seen.xy - origin.xy) * 2.0 / vec2(nbrp_MatrixP[0][0], nbrp_MatrixP[1][1]);
    beside *= _OrthoParams.w == 1.0 ? 1.0 : origin.z;
    float thick = origin.z > 0.0 ? exp2(-4.0 * dot(beside, beside) / max(origin.w * origin.w, 1e-4)) : 0.0;
    float hidden = tint.a * thick * clamp((seen.z - origin.z) / max(origin.w, 1e-4) + 0.5, 0.0, 1.0);
    return vec4(tint.rgb * hidden, 1.0 - hidden);
}

// Fog that closes in at a distance, lies in the lowlands, or both. The sun glows in it, the more narrowly the higher the exponent.
vec4 WeatherFog(vec3 way, vec4 fog, vec4 color, float exponent)
{
    float away = length(way);
    float towards = max(dot(way, _MainLightPosition.xyz) / max(away, 1e-4), 1e-4);
    color.rgb += _MainLightColor.rgb * (0.15 * pow(towards, 8.0 * exponent));
    float far = fog.y > 0.0 ? clamp((away - fog.x) / fog.y, 0.0, 1.0) : 0.0;
    float low = fog.w > 0.0 ? clamp((fog.z + fog.w - way.y - _WorldSpaceCameraPos.y) / fog.w, 0.0, 1.0) : 0.0;
    float left = (1.0 - far * far * (3.0 - 2.0 * far)) * (1.0 - low * (1.0 - exp2(-0.03 * away)));
    left = mix(1.0, left, color.a);
    return vec4(color.rgb * (1.0 - left), left);
}

vec4 AirBefore(vec3 position)
{
    vec3 way = position - _WorldSpaceCameraPos.xyz;
    float away = length(way);
    float left = exp2(max(away - _HazeGlow.a, 0.0) * _Haze.a);
    float towards = max(dot(way, _MainLightPosition.xyz), 0.0) / max(away, 1e-4);
    vec4 air = vec4((_Haze.rgb + _HazeGlow.rgb * (towards * towards * towards)) * (1.0 - left), left);
    if (!IN_FOG)
        return air;
    vec3 tint = g_SceneFogColor.rgb;
    if (UNEVEN_AIR)
        tint *= mix(vec3(1.0), SkyInFog(_FogSky, way), _FogOfSky);
    air = Before(SceneFog(way, tint), air);
    if (UNEVEN_AIR)
        for (int i = 0; i < 3; i++)
            air = Before(CloudBefore(SeenAt(way), _FogClouds[i], _FogCloudColors[i]), air);
    if (_HasHeightFog > 0.0)
        air = Before(HeightFogOn(way), air);
    air = Before(WeatherFog(way, _WeatherFog, _WeatherFogColor, _WeatherShade.w), air);
    if (CLOUD_SHADE)
        air.a *= LeftByClouds(_WeatherCloudMap, position.xz, _WeatherClouds, _WeatherShade.xyz);
    return air;
}

vec3 ThroughAir(vec3 light, vec3 position)
{
    vec4 air = AirBefore(position);
    return light * air.a + air.rgb;
}

// The same for light that is added to what lies behind the thing, which has its own air in front of it already. hidden is the share
// of it that the thing hides, 0 for a mere glow.
vec3 ThroughAir(vec3 light, vec3 hidden, vec3 position)
{
    vec4 air = AirBefore(position);
    return light * air.a + air.rgb * hidden;
}

// That share by the blend factors of a material: 1 is One, 10 is OneMinusSrcAlpha. Where the source is multiplied by its alpha, the
// light of the air is too.
vec3 Hidden(float alpha, float srcBlend, float dstBlend)
{
    return vec3(dstBlend == 1.0 ? 0.0 : dstBlend == 10.0 && srcBlend == 1.0 ? alpha : 1.0);
}
