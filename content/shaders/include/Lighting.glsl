// Lights a surface. Needs Camera.glsl, Object.glsl and Lights.glsl before it.
#include "Surface.glsl"
#include "Environment.glsl"
#include "Shadows.glsl"
#include "Cookies.glsl"

// The light of one lamp that a surface sends to the eye. The directions have length 1 and lead away from the surface.
vec3 Reflected(Surface s, vec3 toEye, vec3 toLight, vec3 light)
{
    float facing = dot(s.normal, toLight);
    float through = clamp(-facing * 0.8 + 0.2, 0.0, 1.0);
#ifdef SCATTERS
    through = pow(through, g_SceneFlora.w);
#endif
    through *= s.transmission;
    float nl = clamp(facing, 0.0, 1.0);
    vec3 diffuse = s.albedo * (1.0 - s.metallic) * (0.96 * nl + through);

    vec3 halfway = normalize(toEye + toLight);
    float nh = clamp(dot(s.normal, halfway), 0.0, 1.0);
    float lh = clamp(dot(toLight, halfway), 0.0, 1.0);
    float roughness = max((1.0 - s.smoothness) * (1.0 - s.smoothness), 0.008);
    float square = roughness * roughness;
    float d = nh * nh * (square - 1.0) + 1.0;
    // GGX with the visibility and Fresnel terms folded into one fraction.
    float shine = square / (d * d * max(0.1, lh * lh) * (roughness * 4.0 + 2.0));
    vec3 specular = mix(vec3(0.04), s.albedo, s.metallic) * shine * nl;
    return (diffuse + specular) * light;
}

#if defined(MIRRORS_SCENE) && defined(_SSPRENABLE)
uniform sampler2D SSPRReflection; // what a plane mirrors, where it is seen; alpha 0: unknown
uniform vec4 PlaneInfo; // the direction that it faces
#endif
#if defined(FIGURE) && defined(USE_BLEND_REFLECT_SPEC_CUBEMAP)
uniform samplerCube g_ActorBlendSpecCubemap; // what figures mirror beside their surroundings
#endif

// The surroundings as the surface mirrors them towards the eye. What defines MATTE is too rough for more than their mean.
vec3 Mirrored(Surface s, vec3 position, vec3 toEye)
{
#ifdef MATTE
    return AmbientLight(s.normal);
#else
    vec3 seen = Reflection(position, reflect(-toEye, s.normal), 1.0 - s.smoothness);
#if defined(MIRRORS_SCENE) && defined(_SSPRENABLE)
    vec4 scene = texture(SSPRReflection, gl_FragCoord.xy * _ScreenSize.zw + (s.normal - PlaneInfo.xyz).xz * 0.04);
    seen = mix(seen, scene.rgb, scene.a);
#endif
#if defined(FIGURE) && defined(USE_BLEND_REFLECT_SPEC_CUBEMAP)
    vec3 way = mat3(g_ActorReflectRotateMatrix) * reflect(-toEye, s.normal);
    float level = (1.0 - s.smoothness) * float(textureQueryLevels(g_ActorBlendSpecCubemap) - 1);
    vec3 own = textureLod(g_ActorBlendSpecCubemap, way, level).rgb * g_ActorBlendSpecCubemapExposure;
    seen = mix(seen, own, g_ActorBlendSpecCubemapWeight);
#endif
    return seen;
#endif
}

// What the surroundings add, for all directions together.
vec3 Ambient(Surface s, vec3 position, vec3 toEye)
{
    float roughness = 1.0 - s.smoothness;
    float nv = clamp(dot(s.normal, toEye), 0.0, 1.0);
    vec3 base = mix(vec3(0.04), s.albedo, s.metallic);
    vec4 r = roughness * vec4(-1.0, -0.0275, -0.572, 0.022) + vec4(1.0, 0.0425, 1.04, -0.04);
    float a = min(r.x * r.x, exp2(-9.28 * nv)) * r.x + r.y;
    vec2 scale = vec2(-1.04, 1.04) * a + r.zw;
    vec3 shine = Mirrored(s, position, toEye) * (base * scale.x + scale.y);
    vec3 diffuse = AmbientLight(s.normal) * s.albedo * (1.0 - s.metallic);
#ifdef FIGURE
    if (_FIGURE_AMBIENT)
        diffuse *= g_ActorDiffuseIntensityGI;
#endif
    return (diffuse + shine) * s.occlusion;
}

vec3 MainLight(Surface s, vec3 position)
{
    vec3 light = _MainLightColor.rgb * mix(1.0, MainLightShadow(position), s.shade);
#ifdef _TRANSPARENT_SHADOWS
    light *= MainLightTint(position);
#endif
#ifdef _LIGHT_COOKIES
    light *= MainLightCookie(position);
#endif
    return light;
}

// Which lamps can reach a place: the object knows its own, and the switch NO_LAMPS that it has none. A shader whose objects do not know
// says it in some other way.
#if defined(FINDS_LAMPS) || !defined(NO_LAMPS)
#undef NO_LAMPS
#define NO_LAMPS false
#endif
#ifndef FINDS_LAMPS
uint CountLamps(vec3 position) { return ObjectLamps().z; }
uint LampAt(uint i) { return ObjectLight(i); }
float LampShareAt(uint i) { return ObjectLightShare(i); }
#endif

// The light of all lamps but the main one that a surface sends to the eye.
vec3 Lamps(Surface s, vec3 position, vec3 toEye)
{
    vec3 color = vec3(0.0);
    if (!_ADDITIONAL_LIGHTS || NO_LAMPS)
        return color;
    uint count = min(CountLamps(position), uint(_AdditionalLightsCount.x));
    for (uint i = 0u; i < count; i++)
    {
        uint light = LampAt(i);
        if (_LIGHT_LAYERS && (uint(_AdditionalLightsLayerMasks[light]) & Object().renderingLayerMask) == 0u)
            continue;
        // A directional light has a range of 0 and its direction in the place of its position.
        vec4 place = _AdditionalLightsPosition[light];
        vec3 way = place.xyz - position * (place.w > 0.0 ? 1.0 : 0.0);
        float squared = dot(way, way);
        vec3 toLight = way * inversesqrt(max(squared, 0.0001));
        vec4 attenuation = _AdditionalLightsAttenuation[light];
        float share = place.w > 0.0 ? Attenuation(attenuation, _AdditionalLightsSpotDir[light].xyz, toLight, squared) : 1.0;
        vec3 lamp = _AdditionalLightsColor[light].rgb * (share * LampShareAt(i));
        if (share > 0.0)
            lamp *= AdditionalLightShadow(light, position);
#ifdef _LIGHT_COOKIES
        lamp *= AdditionalLightCookie(light, position);
#endif
        color += Reflected(s, toEye, toLight, lamp);
    }
    return color;
}

// The lamp that goes with one figure: a shader that defines FIGURE has the values for it.
vec3 OwnLamp(Surface s, vec3 position, vec3 toEye)
{
#ifdef FIGURE
    if (USE_ADD_CUSTOM_LIGHT)
    {
        vec3 way = _CustomLightPosition.xyz - position;
        float squared = dot(way, way);
        vec3 toLight = way * inversesqrt(max(squared, 0.0001));
        float share = Attenuation(g_CustomLightAttenuationActor, -_CustomLightDirection.xyz, toLight, squared);
        return Reflected(s, toEye, toLight, g_CustomLightColorActor.rgb * share);
    }
#endif
    return vec3(0.0);
}

// The main light reaches the object.
bool HasMainLight()
{
    return !_NO_MAIN_LIGHT && (!_LIGHT_LAYERS || (uint(_MainLightLayerMask) & Object().renderingLayerMask) != 0u);
}

vec3 ToEye(vec3 position)
{
    return normalize(_OrthoParams.w > 0.0 ? _InverseViewMatrix[2].xyz : _WorldSpaceCameraPos.xyz - position);
}

vec3 Light(Surface s, vec3 position)
{
    vec3 toEye = ToEye(position);
    vec3 color = s.emission + Ambient(s, position, toEye) + Lamps(s, position, toEye) + OwnLamp(s, position, toEye);
    if (HasMainLight())
        color += Reflected(s, toEye, _MainLightPosition.xyz, MainLight(s, position));
    return color;
}
