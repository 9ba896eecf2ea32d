// The lights of the current camera. The object data contains the indices of the lights that reach an object (Object.glsl).
#define MAX_ADDITIONAL_LIGHTS 32

layout(std140) uniform Lights
{
    vec4 _MainLightPosition; // direction to the light
    vec4 _MainLightColor; // rgb, scattering: negative when it casts volumetric shadows
    vec4 _MainLightOcclusionProbes;
    int _MainLightLayerMask;

    vec4 _AdditionalLightsCount; // x: the maximum number of lights per object
    // xyz: position, w: range; for a directional light the direction to it, and 0.
    vec4 _AdditionalLightsPosition[MAX_ADDITIONAL_LIGHTS];
    vec4 _AdditionalLightsColor[MAX_ADDITIONAL_LIGHTS];
    vec4 _AdditionalLightsAttenuation[MAX_ADDITIONAL_LIGHTS]; // 1 / range^2, constant, spot scale, spot offset
    vec4 _AdditionalLightsSpotDir[MAX_ADDITIONAL_LIGHTS];
    vec4 _AdditionalLightsOcclusionProbes[MAX_ADDITIONAL_LIGHTS];
    float _AdditionalLightsLayerMasks[MAX_ADDITIONAL_LIGHTS];

    vec4 _GlossyEnvironmentColor;
    vec4 _AmbientSkyColor;
    vec4 _AmbientEquatorColor;
    vec4 _AmbientGroundColor;
};

// Returns the attenuation by distance and spot cone, from 0 to 1.
float Attenuation(vec4 a, vec3 spotDirection, vec3 toLight, float squaredDistance)
{
    float edge = squaredDistance * a.x;
    float fade = clamp(1.0 - edge * edge, 0.0, 1.0);
    float cone = clamp(dot(spotDirection, toLight) * a.z + a.w, 0.0, 1.0);
    return fade * fade * cone * cone / max(squaredDistance, 0.0001);
}
