// Draws an effect. The fragment shader after this include calls ShowEffect with its own color. With OF_FIGURE the effect uses
// the mesh of another object and ignores its vertex colors, and the shader can call Facing().
@pass Effect
@tag LightMode UniversalForward
@cull _Cull
@blend One OneMinusSrcAlpha
@depth LessEqual keep

@vertex
#include "Vertex.glsl"
#include "Lighting.glsl"
out vec3 effectPosition;
out vec4 effectColor;
out vec3 effectLight;
out vec2 effectUV;
#ifdef OF_FIGURE
out vec3 effectNormal;
#endif

// Returns the light that smoke scatters to the camera. Smoke is brighter in front of the sun, because it scatters most light
// forward.
vec3 ScatteredLight(vec3 position)
{
    vec3 toCamera = ToCamera(position);
    Surface s = NewSurface(vec3(1.0), 1.0, toCamera);
    s.smoothness = 0.0;
    s.transmission = 1.0;
    vec3 light = AmbientLight(vec3(0.0)) + AdditionalLights(s, position, toCamera);
    if (HasMainLight())
        light += ReflectedLight(s, toCamera, _MainLightPosition.xyz, MainLight(s, position));
    return light;
}

void main()
{
    effectPosition = (ObjectToWorld() * vec4(inPosition, 1.0)).xyz;
    effectUV = inUV0.xy;
#ifdef OF_FIGURE
    effectColor = _BaseColor;
    effectNormal = ObjectToWorldNormal() * inNormal;
#else
    // Vertex colors are in gamma space.
    effectColor = vec4(pow(inColor.rgb, vec3(2.2)), inColor.a) * _BaseColor;
#endif
    effectLight = _Glow < 1.0 ? mix(ScatteredLight(effectPosition), vec3(1.0), _Glow) : vec3(_Glow);
    gl_Position = WorldToClip(effectPosition);
}

@fragment
uniform sampler2D _CameraDepthTexture;
in vec3 effectPosition;
in vec4 effectColor;
in vec3 effectLight;
in vec2 effectUV;
out vec4 color;
#ifdef OF_FIGURE
in vec3 effectNormal;
float Facing() { return abs(dot(normalize(effectNormal), normalize(_WorldSpaceCameraPos.xyz - effectPosition))); }
#endif

// Returns 0 where the effect touches an object and 1 where there is enough space behind it. Without a depth texture it returns
// 1.
float DepthFade()
{
    ivec2 last = textureSize(_CameraDepthTexture, 0) - 1;
    float depth = texelFetch(_CameraDepthTexture, min(ivec2(gl_FragCoord.xy), last), 0).r;
    if (depth == 0.0 || _SoftDistance == 0.0)
        return 1.0;
    float gap = _OrthoParams.w > 0.0 ? (depth - gl_FragCoord.z) / _ProjectionParams.w
        : ViewDistance(depth) - 1.0 / gl_FragCoord.w;
    return clamp(gap / _SoftDistance, 0.0, 1.0);
}

void ShowEffect(vec4 texel)
{
    vec4 tinted = texel * effectColor;
    float opacity = tinted.a * DepthFade();
    float hidden = opacity * _Cover;
    color = vec4(ApplyAir(tinted.rgb * effectLight * opacity, vec3(hidden), effectPosition), hidden);
}
