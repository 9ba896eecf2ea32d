// Light cookies. Texture formats: -1 none, 0 color, 1 alpha, 2 red.
#include "Folding.glsl"

uniform sampler2D _MainLightCookieTexture;
uniform mat4 _MainLightWorldToLight;
uniform float _MainLightCookieTextureFormat;

layout(std140) uniform LightCookies
{
    mat4 _AdditionalLightsWorldToLights[MAX_ADDITIONAL_LIGHTS];
    vec4 _AdditionalLightsCookieAtlasUVRects[MAX_ADDITIONAL_LIGHTS]; // scale, offset
    float _AdditionalLightsLightTypes[MAX_ADDITIONAL_LIGHTS]; // 0 spot, 2 point
    float _AdditionalLightsCookieEnableBits[MAX_ADDITIONAL_LIGHTS / 32]; // one bit per light
};

uniform sampler2D _AdditionalLightsCookieAtlasTexture;
uniform float _AdditionalLightsCookieAtlasTextureFormat;

vec3 CookieColor(vec4 texel, float format)
{
    return format < 0.0 ? vec3(1.0) : format == 0.0 ? texel.rgb : vec3(format == 1.0 ? texel.a : texel.r);
}

vec3 MainLightCookie(vec3 position)
{
    vec2 uv = (_MainLightWorldToLight * vec4(position, 1.0)).xy * 0.5 + 0.5;
    return CookieColor(texture(_MainLightCookieTexture, uv), _MainLightCookieTextureFormat);
}

vec3 AdditionalLightCookie(uint light, vec3 position)
{
    uint bits = floatBitsToUint(_AdditionalLightsCookieEnableBits[light >> 5u]);
    if ((bits & (1u << (light & 31u))) == 0u)
        return vec3(1.0);
    // Spot lights project the texture forward. Point lights use an octahedral map of all directions.
    vec4 lightPosition = _AdditionalLightsWorldToLights[light] * vec4(position, 1.0);
    vec2 uv = _AdditionalLightsLightTypes[light] == 0.0 ? lightPosition.xy / lightPosition.w
        : FoldDirection(normalize(lightPosition.xyz));
    vec4 rect = _AdditionalLightsCookieAtlasUVRects[light];
    uv = clamp(uv * 0.5 + 0.5, 0.0, 1.0) * rect.xy + rect.zw;
    return CookieColor(textureLod(_AdditionalLightsCookieAtlasTexture, uv, 0.0), _AdditionalLightsCookieAtlasTextureFormat);
}
