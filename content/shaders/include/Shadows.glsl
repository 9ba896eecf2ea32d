// How much of a light reaches a point, read from the shadow maps.
#include "Pattern.glsl"

layout(std140) uniform MainLightShadows
{
    mat4 _MainLightWorldToShadow[5]; // the last one, and unused ones, are all zero: no shadow
    vec4 _CascadeShadowSplitSpheres0; // centre, radius
    vec4 _CascadeShadowSplitSpheres1;
    vec4 _CascadeShadowSplitSpheres2;
    vec4 _CascadeShadowSplitSpheres3;
    vec4 _CascadeShadowSplitSphereRadii; // squared
    vec4 _MainLightShadowParams; // strength, soft, scale and offset of the fade over the squared distance
    vec4 _MainLightShadowmapSize; // 1 / width, 1 / height, width, height
};

#define MAX_SHADOW_SLICES 32

layout(std140) uniform AdditionalLightShadows
{
    mat4 _AdditionalLightsWorldToShadow[MAX_SHADOW_SLICES]; // from places seen from the lamp: far out those of the world are coarse
    vec4 _AdditionalShadowParams[MAX_SHADOW_SLICES]; // strength, soft, 0 spot or 1 point, first slice or -1
    vec4 _AdditionalShadowFadeParams;
    vec4 _AdditionalShadowmapSize;
};

uniform sampler2DShadow _MainLightShadowmapTexture;
uniform sampler2DShadow _AdditionalLightsShadowmapTexture;

// The share of light by the texels around a place, the near ones counting most. Four readings, each of which mixes four texels by the
// hardware's own filter, have their places and weights chosen so that the result has no steps anywhere.
float SoftShadow(sampler2DShadow map, vec3 place, vec4 size)
{
#ifndef FRAGMENT
    // What corners read is smooth between them, and so are the cells of fog.
    return texture(map, place);
#else
    vec2 texel = place.xy * size.zw + 0.5;
    vec2 corner = floor(texel);
    vec2 part = texel - corner;
    vec2 low = 3.0 - 2.0 * part;
    vec2 high = 1.0 + 2.0 * part;
    vec2 from = (corner - 1.5 + (2.0 - part) / low) * size.xy;
    vec2 to = (corner + 0.5 + part / high) * size.xy;
    float below = low.x * texture(map, vec3(from, place.z)) + high.x * texture(map, vec3(to.x, from.y, place.z));
    float above = low.x * texture(map, vec3(from.x, to.y, place.z)) + high.x * texture(map, vec3(to, place.z));
    return (low.y * below + high.y * above) / 16.0;
#endif
}

// How deep a point lies in each cascade's sphere: 1 in the middle, 0 at the edge, less outside.
vec4 DepthInCascades(vec3 position)
{
    vec3 to0 = position - _CascadeShadowSplitSpheres0.xyz;
    vec3 to1 = position - _CascadeShadowSplitSpheres1.xyz;
    vec3 to2 = position - _CascadeShadowSplitSpheres2.xyz;
    vec3 to3 = position - _CascadeShadowSplitSpheres3.xyz;
    vec4 squared = vec4(dot(to0, to0), dot(to1, to1), dot(to2, to2), dot(to3, to3));
    return 1.0 - squared / max(_CascadeShadowSplitSphereRadii, 0.000001);
}

int ShadowCascade(vec4 depth) { return depth.x > 0.0 ? 0 : depth.y > 0.0 ? 1 : depth.z > 0.0 ? 2 : depth.w > 0.0 ? 3 : 4; }

// Towards its edge a cascade gives way to the next, whose texels are larger: a line there would move with the eye. Each pixel
// reads one of the two, chosen by a fine pattern.
const vec4 Border = vec4(0.2, 0.2, 0.2, 0.0);

float MainLightShadow(vec3 position)
{
    if (!_MAIN_LIGHT_SHADOWS && !_MAIN_LIGHT_SHADOWS_CASCADE)
        return 1.0;
    int tile = _MAIN_LIGHT_SHADOWS_CASCADE ? ShadowCascade(DepthInCascades(position) - Pattern() * Border) : 0;
    // Before the depths of the tile, behind them and outside of all tiles everything is lit.
    vec3 place = (_MainLightWorldToShadow[tile] * vec4(position, 1.0)).xyz;
    place.z = min(place.z, 1.0);
    float lit = _SHADOWS_SOFT && _MainLightShadowParams.y > 0.0
        ? SoftShadow(_MainLightShadowmapTexture, place, _MainLightShadowmapSize)
        : texture(_MainLightShadowmapTexture, place);
    vec3 away = position - _WorldSpaceCameraPos.xyz;
    float fade = clamp(dot(away, away) * _MainLightShadowParams.z + _MainLightShadowParams.w, 0.0, 1.0);
    return mix(1.0, lit, _MainLightShadowParams.x * (1.0 - fade));
}

#if defined(_TRANSPARENT_SHADOWS) || defined(_TRANSPARENT_LAMP_SHADOWS)
uniform sampler2D _TransparentColorTex; // has the tiles of the shadow map of the sun, or of the lamps
#endif

#ifdef _TRANSPARENT_SHADOWS
// Where a point lies in the sun's shadow map; a depth of 0 is outside of it.
vec3 MainLightShadowPlace(vec3 position)
{
    int cascade = _MAIN_LIGHT_SHADOWS_CASCADE ? ShadowCascade(DepthInCascades(position)) : 0;
    return (_MainLightWorldToShadow[cascade] * vec4(position, 1.0)).xyz;
}

// The colour of the sunlight behind glass.
vec3 MainLightTint(vec3 position)
{
    vec3 place = MainLightShadowPlace(position);
    if (place.z <= 0.0)
        return vec3(1.0);
    return texture(_TransparentColorTex, place.xy).rgb;
}
#endif

// The side of a cube that a direction points to, in the order +x, -x, +y, -y, +z, -z.
int CubeFace(vec3 direction)
{
    vec3 size = abs(direction);
    if (size.x >= size.y && size.x >= size.z)
        return direction.x >= 0.0 ? 0 : 1;
    if (size.y >= size.z)
        return direction.y >= 0.0 ? 2 : 3;
    return direction.z >= 0.0 ? 4 : 5;
}

// What is left of a lamp's light behind other things, and its colour behind glass.
vec3 AdditionalLightShadow(uint light, vec3 position)
{
    if (!_ADDITIONAL_LIGHT_SHADOWS)
        return vec3(1.0);
    vec4 params = _AdditionalShadowParams[light];
    if (params.w < 0.0)
        return vec3(1.0);
    vec3 way = position - _AdditionalLightsPosition[light].xyz;
    int slice = int(params.w) + (params.z > 0.0 ? CubeFace(way) : 0);
    vec4 place = _AdditionalLightsWorldToShadow[slice] * vec4(way, 1.0);
    place.xyz /= place.w;
    if (place.w <= 0.0 || place.z >= 1.0)
        return vec3(1.0);
    vec3 lit = vec3(_SHADOWS_SOFT && params.y > 0.0
        ? SoftShadow(_AdditionalLightsShadowmapTexture, place.xyz, _AdditionalShadowmapSize)
        : texture(_AdditionalLightsShadowmapTexture, place.xyz));
#ifdef _TRANSPARENT_LAMP_SHADOWS
    if (params.z == 0.0)
        lit *= texture(_TransparentColorTex, place.xy).rgb;
#endif
    vec3 away = position - _WorldSpaceCameraPos.xyz;
    float fade = clamp(dot(away, away) * _AdditionalShadowFadeParams.x + _AdditionalShadowFadeParams.y, 0.0, 1.0);
    return mix(vec3(1.0), lit, params.x * (1.0 - fade));
}
