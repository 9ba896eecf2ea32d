// Draws an effect. The fragment shader that follows calls ShowEffect with the colour of its own. With OF_FIGURE the mesh is that of
// something else, whose colours do not count, and the shader can ask how much the surface faces the eye.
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

// Smoke scatters light of all directions, most of it onwards: against the sun it is brighter than beside it.
vec3 ScatteredLight(vec3 position)
{
    vec3 toEye = ToEye(position);
    Surface s = NewSurface(vec3(1.0), 1.0, toEye);
    s.smoothness = 0.0;
    s.transmission = 1.0;
    vec3 light = AmbientLight(vec3(0.0)) + Lamps(s, position, toEye);
    if (HasMainLight())
        light += Reflected(s, toEye, _MainLightPosition.xyz, MainLight(s, position));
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
    // The colours of corners are as seen.
    effectColor = vec4(pow(inColor.rgb, vec3(2.2)), inColor.a) * _BaseColor;
#endif
    effectLight = _Glow < 1.0 ? mix(ScatteredLight(effectPosition), vec3(1.0), _Glow) : vec3(_Glow);
    gl_Position = OnScreen(effectPosition);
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

// 0 where the effect meets a thing, 1 where there is room behind it. In frames that do not keep their depth it is the same everywhere.
float RoomBehind()
{
    ivec2 last = textureSize(_CameraDepthTexture, 0) - 1;
    float depth = texelFetch(_CameraDepthTexture, min(ivec2(gl_FragCoord.xy), last), 0).r;
    if (depth == 0.0 || _SoftDistance == 0.0)
        return 1.0;
    float room = _OrthoParams.w > 0.0 ? (depth - gl_FragCoord.z) / _ProjectionParams.w
        : DistanceOf(depth) - 1.0 / gl_FragCoord.w;
    return clamp(room / _SoftDistance, 0.0, 1.0);
}

void ShowEffect(vec4 picture)
{
    vec4 shown = picture * effectColor;
    float opacity = shown.a * RoomBehind();
    float hidden = opacity * _Cover;
    color = vec4(ThroughAir(shown.rgb * effectLight * opacity, vec3(hidden), effectPosition), hidden);
}
