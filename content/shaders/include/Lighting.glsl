// Surface lighting. Include Camera.glsl, Object.glsl and Lights.glsl first.
#include "Surface.glsl"
#include "Environment.glsl"
#include "Shadows.glsl"
#include "Cookies.glsl"

// Returns the light of one light source that a surface reflects to the camera. The directions are normalized and start at the
// surface.
vec3 ReflectedLight(Surface s, vec3 toCamera, vec3 toLight, vec3 light)
{
    float facing = dot(s.normal, toLight);
    float backLight = clamp(-facing * 0.8 + 0.2, 0.0, 1.0);
#ifdef SCATTERS
    backLight = pow(backLight, g_SceneFlora.w);
#endif
    backLight *= s.transmission;
    float nl = clamp(facing, 0.0, 1.0);
    vec3 diffuse = s.albedo * (1.0 - s.metallic) * (0.96 * nl + backLight);

    vec3 halfway = normalize(toCamera + toLight);
    float nh = clamp(dot(s.normal, halfway), 0.0, 1.0);
    float lh = clamp(dot(toLight, halfway), 0.0, 1.0);
    float roughness = max((1.0 - s.smoothness) * (1.0 - s.smoothness), 0.008);
    float square = roughness * roughness;
    float d = nh * nh * (square - 1.0) + 1.0;
    // The GGX distribution with approximated visibility and Fresnel terms.
    float specularFactor = square / (d * d * max(0.1, lh * lh) * (roughness * 4.0 + 2.0));
    vec3 specular = mix(vec3(0.04), s.albedo, s.metallic) * specularFactor * nl;
    return (diffuse + specular) * light;
}

#if defined(MIRRORS_SCENE) && defined(_SSPRENABLE)
uniform sampler2D SSPRReflection; // the reflection on a plane in screen space; alpha is 0 where it is unknown
uniform vec4 PlaneInfo; // the normal of the plane
#endif
#if defined(FIGURE) && defined(USE_BLEND_REFLECT_SPEC_CUBEMAP)
uniform samplerCube g_ActorBlendSpecCubemap; // an additional reflection cubemap for characters
#endif

// Returns the reflection of the surroundings. Surfaces with MATTE are too rough for a reflection and use the ambient light.
vec3 EnvironmentReflection(Surface s, vec3 position, vec3 toCamera)
{
#ifdef MATTE
    return AmbientLight(s.normal);
#else
    vec3 color = Reflection(position, reflect(-toCamera, s.normal), 1.0 - s.smoothness);
#if defined(MIRRORS_SCENE) && defined(_SSPRENABLE)
    vec4 scene = texture(SSPRReflection, gl_FragCoord.xy * _ScreenSize.zw + (s.normal - PlaneInfo.xyz).xz * 0.04);
    color = mix(color, scene.rgb, scene.a);
#endif
#if defined(FIGURE) && defined(USE_BLEND_REFLECT_SPEC_CUBEMAP)
    vec3 direction = mat3(g_ActorReflectRotateMatrix) * reflect(-toCamera, s.normal);
    float level = (1.0 - s.smoothness) * float(textureQueryLevels(g_ActorBlendSpecCubemap) - 1);
    vec3 actorColor = textureLod(g_ActorBlendSpecCubemap, direction, level).rgb * g_ActorBlendSpecCubemapExposure;
    color = mix(color, actorColor, g_ActorBlendSpecCubemapWeight);
#endif
    return color;
#endif
}

// Returns the ambient lighting, diffuse and specular.
vec3 Ambient(Surface s, vec3 position, vec3 toCamera)
{
    float roughness = 1.0 - s.smoothness;
    float nv = clamp(dot(s.normal, toCamera), 0.0, 1.0);
    vec3 base = mix(vec3(0.04), s.albedo, s.metallic);
    vec4 r = roughness * vec4(-1.0, -0.0275, -0.572, 0.022) + vec4(1.0, 0.0425, 1.04, -0.04);
    float a = min(r.x * r.x, exp2(-9.28 * nv)) * r.x + r.y;
    vec2 scale = vec2(-1.04, 1.04) * a + r.zw;
    vec3 specular = EnvironmentReflection(s, position, toCamera) * (base * scale.x + scale.y);
    vec3 diffuse = AmbientLight(s.normal) * s.albedo * (1.0 - s.metallic);
#ifdef FIGURE
    if (_FIGURE_AMBIENT)
        diffuse *= g_ActorDiffuseIntensityGI;
#endif
    return (diffuse + specular) * s.occlusion;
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

// The lights of a position. By default the object data contains the lights of the object, and the switch NO_LAMPS is set if it
// has none. Shaders whose objects have no light list define FINDS_LIGHTS and these three functions.
#if defined(FINDS_LIGHTS) || !defined(NO_LAMPS)
#undef NO_LAMPS
#define NO_LAMPS false
#endif
#ifndef FINDS_LIGHTS
uint CountLights(vec3 position) { return ObjectLights().z; }
uint LightAt(uint i) { return ObjectLight(i); }
float LightWeightAt(uint i) { return ObjectLightWeight(i); }
#endif

// Returns the reflected light of all lights except the main one.
vec3 AdditionalLights(Surface s, vec3 position, vec3 toCamera)
{
    vec3 color = vec3(0.0);
    if (!_ADDITIONAL_LIGHTS || NO_LAMPS)
        return color;
    uint count = min(CountLights(position), uint(_AdditionalLightsCount.x));
    for (uint i = 0u; i < count; i++)
    {
        uint light = LightAt(i);
        if (_LIGHT_LAYERS && (uint(_AdditionalLightsLayerMasks[light]) & Object().renderingLayerMask) == 0u)
            continue;
        // A directional light has a range of 0, and its direction is stored instead of the position.
        vec4 lightPosition = _AdditionalLightsPosition[light];
        vec3 offset = lightPosition.xyz - position * (lightPosition.w > 0.0 ? 1.0 : 0.0);
        float squaredDistance = dot(offset, offset);
        vec3 toLight = offset * inversesqrt(max(squaredDistance, 0.0001));
        vec4 attenuation = _AdditionalLightsAttenuation[light];
        float fraction = lightPosition.w > 0.0
            ? Attenuation(attenuation, _AdditionalLightsSpotDir[light].xyz, toLight, squaredDistance) : 1.0;
        vec3 lightColor = _AdditionalLightsColor[light].rgb * (fraction * LightWeightAt(i));
        if (fraction > 0.0)
            lightColor *= AdditionalLightShadow(light, position);
#ifdef _LIGHT_COOKIES
        lightColor *= AdditionalLightCookie(light, position);
#endif
        color += ReflectedLight(s, toCamera, toLight, lightColor);
    }
    return color;
}

// Returns the light of a character's own light source. It only exists in shaders with FIGURE.
vec3 CustomLight(Surface s, vec3 position, vec3 toCamera)
{
#ifdef FIGURE
    if (USE_ADD_CUSTOM_LIGHT)
    {
        vec3 offset = _CustomLightPosition.xyz - position;
        float squaredDistance = dot(offset, offset);
        vec3 toLight = offset * inversesqrt(max(squaredDistance, 0.0001));
        float attenuation = Attenuation(g_CustomLightAttenuationActor, -_CustomLightDirection.xyz, toLight, squaredDistance);
        return ReflectedLight(s, toCamera, toLight, g_CustomLightColorActor.rgb * attenuation);
    }
#endif
    return vec3(0.0);
}

// Returns whether the main light affects the object.
bool HasMainLight()
{
    return !_NO_MAIN_LIGHT && (!_LIGHT_LAYERS || (uint(_MainLightLayerMask) & Object().renderingLayerMask) != 0u);
}

vec3 ToCamera(vec3 position)
{
    return normalize(_OrthoParams.w > 0.0 ? _InverseViewMatrix[2].xyz : _WorldSpaceCameraPos.xyz - position);
}

vec3 LightSurface(Surface s, vec3 position)
{
    vec3 toCamera = ToCamera(position);
    vec3 color = s.emission + Ambient(s, position, toCamera) + AdditionalLights(s, position, toCamera)
        + CustomLight(s, position, toCamera);
    if (HasMainLight())
        color += ReflectedLight(s, toCamera, _MainLightPosition.xyz, MainLight(s, position));
    return color;
}
