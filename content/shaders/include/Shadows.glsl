// Shadow map lookups.
#include "Pattern.glsl"

layout(std140) uniform MainLightShadows
{
    mat4 _MainLightWorldToShadow[5]; // The last matrix and unused ones are zero, which means no shadow.
    vec4 _CascadeShadowSplitSpheres0; // center, radius
    vec4 _CascadeShadowSplitSpheres1;
    vec4 _CascadeShadowSplitSpheres2;
    vec4 _CascadeShadowSplitSpheres3;
    vec4 _CascadeShadowSplitSphereRadii; // squared
    vec4 _MainLightShadowParams; // strength, soft shadows, scale and offset of the fade-out for the squared distance
    vec4 _MainLightShadowmapSize; // 1 / width, 1 / height, width, height
};

#define MAX_SHADOW_SLICES 32

layout(std140) uniform AdditionalLightShadows
{
    // For positions relative to the light: distant world positions are imprecise.
    mat4 _AdditionalLightsWorldToShadow[MAX_SHADOW_SLICES];
    // Strength, soft shadows, 0 for spot and 1 for point lights, index of the first slice or -1.
    vec4 _AdditionalShadowParams[MAX_SHADOW_SLICES];
    vec4 _AdditionalShadowFadeParams;
    vec4 _AdditionalShadowmapSize;
};

uniform sampler2DShadow _MainLightShadowmapTexture;
uniform sampler2DShadow _AdditionalLightsShadowmapTexture;

// Returns a filtered shadow value. Four samples with hardware filtering are placed and weighted so that the result is smooth.
float SoftShadow(sampler2DShadow map, vec3 position, vec4 size)
{
#ifndef FRAGMENT
    // Vertices and fog cells are interpolated, so a single sample is enough.
    return texture(map, position);
#else
    vec2 texel = position.xy * size.zw + 0.5;
    vec2 corner = floor(texel);
    vec2 fraction = texel - corner;
    vec2 low = 3.0 - 2.0 * fraction;
    vec2 high = 1.0 + 2.0 * fraction;
    vec2 from = (corner - 1.5 + (2.0 - fraction) / low) * size.xy;
    vec2 to = (corner + 0.5 + fraction / high) * size.xy;
    float below = low.x * texture(map, vec3(from, position.z)) + high.x * texture(map, vec3(to.x, from.y, position.z));
    float above = low.x * texture(map, vec3(from.x, to.y, position.z)) + high.x * texture(map, vec3(to, position.z));
    return (low.y * below + high.y * above) / 16.0;
#endif
}

// Returns the depth of a position in the sphere of each cascade: 1 at the center, 0 at the edge, negative outside.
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

// Near its edge, a cascade blends into the next one, whose texels are larger. Dithering selects one of the two for each pixel,
// which hides the transition.
const vec4 Border = vec4(0.2, 0.2, 0.2, 0.0);

float MainLightShadow(vec3 position)
{
    if (!_MAIN_LIGHT_SHADOWS && !_MAIN_LIGHT_SHADOWS_CASCADE)
        return 1.0;
    int tile = _MAIN_LIGHT_SHADOWS_CASCADE ? ShadowCascade(DepthInCascades(position) - Dither() * Border) : 0;
    // Positions outside of the shadow map or beyond its depth range are lit.
    vec3 mapPosition = (_MainLightWorldToShadow[tile] * vec4(position, 1.0)).xyz;
    mapPosition.z = min(mapPosition.z, 1.0);
    float lit = _SHADOWS_SOFT && _MainLightShadowParams.y > 0.0
        ? SoftShadow(_MainLightShadowmapTexture, mapPosition, _MainLightShadowmapSize)
        : texture(_MainLightShadowmapTexture, mapPosition);
    vec3 fromCamera = position - _WorldSpaceCameraPos.xyz;
    float fade = clamp(dot(fromCamera, fromCamera) * _MainLightShadowParams.z + _MainLightShadowParams.w, 0.0, 1.0);
    return mix(1.0, lit, _MainLightShadowParams.x * (1.0 - fade));
}

#if defined(_TRANSPARENT_SHADOWS) || defined(_TRANSPARENT_LAMP_SHADOWS)
uniform sampler2D _TransparentColorTex; // has the same layout as the shadow map of the sun or of the spot lights
#endif

#ifdef _TRANSPARENT_SHADOWS
// Returns the position in the sun's shadow map. A depth of 0 means outside.
vec3 MainLightShadowPosition(vec3 position)
{
    int cascade = _MAIN_LIGHT_SHADOWS_CASCADE ? ShadowCascade(DepthInCascades(position)) : 0;
    return (_MainLightWorldToShadow[cascade] * vec4(position, 1.0)).xyz;
}

// Returns the color of sunlight that has passed through transparent objects.
vec3 MainLightTint(vec3 position)
{
    vec3 mapPosition = MainLightShadowPosition(position);
    if (mapPosition.z <= 0.0)
        return vec3(1.0);
    return texture(_TransparentColorTex, mapPosition.xy).rgb;
}
#endif

// Returns the cubemap face of a direction, in the order +x, -x, +y, -y, +z, -z.
int CubeFace(vec3 direction)
{
    vec3 size = abs(direction);
    if (size.x >= size.y && size.x >= size.z)
        return direction.x >= 0.0 ? 0 : 1;
    if (size.y >= size.z)
        return direction.y >= 0.0 ? 2 : 3;
    return direction.z >= 0.0 ? 4 : 5;
}

// Returns the visibility of a light, multiplied by the color of transparent objects in between.
vec3 AdditionalLightShadow(uint light, vec3 position)
{
    if (!_ADDITIONAL_LIGHT_SHADOWS)
        return vec3(1.0);
    vec4 params = _AdditionalShadowParams[light];
    if (params.w < 0.0)
        return vec3(1.0);
    vec3 offset = position - _AdditionalLightsPosition[light].xyz;
    int slice = int(params.w) + (params.z > 0.0 ? CubeFace(offset) : 0);
    vec4 mapPosition = _AdditionalLightsWorldToShadow[slice] * vec4(offset, 1.0);
    mapPosition.xyz /= mapPosition.w;
    if (mapPosition.w <= 0.0 || mapPosition.z >= 1.0)
        return vec3(1.0);
    vec3 lit = vec3(_SHADOWS_SOFT && params.y > 0.0
        ? SoftShadow(_AdditionalLightsShadowmapTexture, mapPosition.xyz, _AdditionalShadowmapSize)
        : texture(_AdditionalLightsShadowmapTexture, mapPosition.xyz));
#ifdef _TRANSPARENT_LAMP_SHADOWS
    if (params.z == 0.0)
        lit *= texture(_TransparentColorTex, mapPosition.xy).rgb;
#endif
    vec3 fromCamera = position - _WorldSpaceCameraPos.xyz;
    float fade = clamp(dot(fromCamera, fromCamera) * _AdditionalShadowFadeParams.x + _AdditionalShadowFadeParams.y, 0.0, 1.0);
    return mix(vec3(1.0), lit, params.x * (1.0 - fade));
}
