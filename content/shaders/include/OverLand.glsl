// Effects that are drawn over the terrain on the screen. The depth of each pixel gives its world position. Include Camera.glsl
// first.
#include "Clouds.glsl"
uniform sampler2D _CameraDepthTexture;

// Returns the world position of a pixel; w is 0 for the sky.
vec4 LandAt(vec2 uv)
{
    float depth = texture(_CameraDepthTexture, uv).r;
    return vec4(WorldPosition(uv, depth), depth < 1.0 ? 1.0 : 0.0);
}

uniform sampler2D _CloudNoiseMap;
uniform vec4 _NoiseParams0; // scale and speed of each layer
uniform vec4 _NoiseDrift; // the current offset of each layer
uniform vec4 _NoiseParams1; // the fraction of the land in shadow, and the darkness and softness of the shadow
uniform vec4 _SceneFog; // the start distance and density of the fog, and the same for its height
uniform float _FadeInFog;

float CloudShadow(vec2 uv)
{
    vec4 land = LandAt(uv);
    float shadow = 1.0 - CloudTransmittance(_CloudNoiseMap, land.xz, vec4(_NoiseParams0.xz, _NoiseDrift.xy), _NoiseParams1.xyz);
    float fogDistance = max(distance(land.xyz, _WorldSpaceCameraPos.xyz) - _SceneFog.x, 0.0);
    return 1.0 - shadow * exp(-fogDistance * _SceneFog.y * _FadeInFog) * land.w;
}

uniform sampler2D _WarFogMask; // Values from FULL_FOG on are unexplored.
uniform vec4 _SceneDimension; // the corner and the size of the mask
uniform vec4 _ColorL, _ColorH;
uniform vec4 _FWNoiseParam0; // scale and speed of each layer
uniform vec4 _FWNoiseDrift; // the current offset of each layer
// The darkness of thin fog; the softness of the edge in texels; the width and the exponent of the fog at the map border.
uniform vec4 _FWNoiseParam1;

const float FULL_FOG = 63.0 / 255.0;

vec3 ApplyFogOfWar(vec3 light, vec2 uv)
{
    vec4 land = LandAt(uv);
    vec2 maskUV = (land.xz - _SceneDimension.xy) / _SceneDimension.zw;
    vec2 soft = 0.5 * _FWNoiseParam1.y / vec2(textureSize(_WarFogMask, 0));
    float hidden = 0.25 * (texture(_WarFogMask, maskUV + soft).r + texture(_WarFogMask, maskUV - soft).r
        + texture(_WarFogMask, maskUV + vec2(soft.x, -soft.y)).r + texture(_WarFogMask, maskUV + vec2(-soft.x, soft.y)).r);
    float border = clamp(1.0 + (length(maskUV * 2.0 - 1.0) - 1.0) * _FWNoiseParam1.z, 0.0, 1.0);
    hidden = max(min(hidden / FULL_FOG, 1.0), pow(border, _FWNoiseParam1.w));
    float clouds = CloudDensity(_NoiseMap, land.xz, _FWNoiseParam0.xz, _FWNoiseDrift.xy);
    vec3 fog = mix(_ColorL.rgb, _ColorH.rgb, clouds) * (1.0 - _FWNoiseParam1.x * (1.0 - clouds));
    return mix(light, fog, hidden * land.w);
}

uniform sampler2D _DebugPathFindingTex;
uniform vec4 _DebugSceneParam; // the corner and the size of the grid
uniform vec4 _texExtend; // the number of cells

vec3 ApplyDebugGrid(vec3 light, vec2 uv)
{
    vec4 land = LandAt(uv);
    vec2 gridUV = (land.xz - _DebugSceneParam.xy) / _DebugSceneParam.zw;
    if (land.w == 0.0 || gridUV != clamp(gridUV, 0.0, 1.0))
        return light;
    vec4 cell = texelFetch(_DebugPathFindingTex, ivec2(gridUV * _texExtend.xy), 0);
    return mix(light, cell.rgb, cell.a);
}
