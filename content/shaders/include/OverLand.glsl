// What lies over the land in the picture: each pixel finds its place in the world by its depth. Needs Camera.glsl.
#include "Clouds.glsl"
uniform sampler2D _CameraDepthTexture;

// w: 0 for the sky.
vec4 LandAt(vec2 uv)
{
    float depth = texture(_CameraDepthTexture, uv).r;
    return vec4(PlaceOf(uv, depth), depth < 1.0 ? 1.0 : 0.0);
}

uniform sampler2D _CloudNoiseMap;
uniform vec4 _NoiseParams0; // scale and speed of each layer
uniform vec4 _NoiseDrift; // how far each layer has come
uniform vec4 _NoiseParams1; // the share of the land in the shadow, its darkness, the softness of its edge
uniform vec4 _SceneFog; // where the fog begins, its density; the same for its height
uniform float _FadeInFog;

float CloudShadow(vec2 uv)
{
    vec4 land = LandAt(uv);
    float shadow = 1.0 - LeftByClouds(_CloudNoiseMap, land.xz, vec4(_NoiseParams0.xz, _NoiseDrift.xy), _NoiseParams1.xyz);
    float away = max(distance(land.xyz, _WorldSpaceCameraPos.xyz) - _SceneFog.x, 0.0);
    return 1.0 - shadow * exp(-away * _SceneFog.y * _FadeInFog) * land.w;
}

uniform sampler2D _WarFogMask; // not seen yet from FULL_FOG on
uniform vec4 _SceneDimension; // where the mask begins, and its size
uniform vec4 _ColorL, _ColorH;
uniform vec4 _FWNoiseParam0; // scale and speed of each layer
uniform vec4 _FWNoiseDrift; // how far each layer has come
uniform vec4 _FWNoiseParam1; // how dark its hollows are; softness of its edge in texels; width and sharpness of the border of the land

const float FULL_FOG = 63.0 / 255.0;

vec3 UnderFog(vec3 light, vec2 uv)
{
    vec4 land = LandAt(uv);
    vec2 place = (land.xz - _SceneDimension.xy) / _SceneDimension.zw;
    vec2 soft = 0.5 * _FWNoiseParam1.y / vec2(textureSize(_WarFogMask, 0));
    float hidden = 0.25 * (texture(_WarFogMask, place + soft).r + texture(_WarFogMask, place - soft).r
        + texture(_WarFogMask, place + vec2(soft.x, -soft.y)).r + texture(_WarFogMask, place + vec2(-soft.x, soft.y)).r);
    float border = clamp(1.0 + (length(place * 2.0 - 1.0) - 1.0) * _FWNoiseParam1.z, 0.0, 1.0);
    hidden = max(min(hidden / FULL_FOG, 1.0), pow(border, _FWNoiseParam1.w));
    float clouds = Drifting(_NoiseMap, land.xz, _FWNoiseParam0.xz, _FWNoiseDrift.xy);
    vec3 fog = mix(_ColorL.rgb, _ColorH.rgb, clouds) * (1.0 - _FWNoiseParam1.x * (1.0 - clouds));
    return mix(light, fog, hidden * land.w);
}

uniform sampler2D _DebugPathFindingTex;
uniform vec4 _DebugSceneParam; // where the grid begins, and its size
uniform vec4 _texExtend; // its cells

vec3 UnderGrid(vec3 light, vec2 uv)
{
    vec4 land = LandAt(uv);
    vec2 place = (land.xz - _DebugSceneParam.xy) / _DebugSceneParam.zw;
    if (land.w == 0.0 || place != clamp(place, 0.0, 1.0))
        return light;
    vec4 cell = texelFetch(_DebugPathFindingTex, ivec2(place * _texExtend.xy), 0);
    return mix(light, cell.rgb, cell.a);
}
