// A lake: clear at the shore, dark where it is deep, moved by waves of two sizes that run out in a thin line of foam.
// From under the water, transparent things are seen through the surface and have to be drawn before it. So a lake to dive into has two
// materials: one shows the upper side, the other one the lower side, in a queue after 3000.
@queue 2900 // before transparent things, which are seen above the surface
@property float _HiddenSide = 0 // 0: none, 1: the upper one, 2: the lower one
@property texture2D _BumpMap = normal
@property float _BumpScale = 0.14
@property texture2D _LandMap = clear // alpha: how high the land lies above the water, as Objects/Ground has it
@property vector _LandArea = 0.0025 0.5 0.5 0
@include "ObjectShader.glsl"
#define MIRRORS_SCENE

#ifdef VERTEX
vec3 MovedVertex(vec3 position) { return position; }
#endif

@pass Forward
@tag LightMode UniversalForward
@cull _HiddenSide
@blend One Src1Color Zero One
@depth LessEqual keep
@include "passes/Points.glsl"

@fragment
#include "Lighting.glsl"
layout(location = 0, index = 0) out vec4 color;
layout(location = 0, index = 1) out vec4 shownThrough; // the share of what lies below that is seen

float DepthAt(vec3 position)
{
    float level = texture(_LandMap, position.xz * _LandArea.x + _LandArea.yz).a * 2.0 - 1.0;
    return max(-4.0 * level * abs(level), 0.0);
}

// What is left of the light of the ground. The colours that the shore does not have are lost first.
vec3 ClearOf(float depth)
{
    vec3 tint = g_WaterColorShore.rgb / max(max(g_WaterColorShore.r, g_WaterColorShore.g), max(g_WaterColorShore.b, 1e-4));
    return exp(-(1.0 - 0.72 * tint) * (depth * 1.3 * g_WaterParams1.z));
}

// Waves that come in from where the water is waveDepth deep, in steps, and break at the shore.
float Breakers(float depth, vec3 position, float ripple)
{
    float near = clamp(1.0 - depth / g_WaveParams1.x, 0.0, 1.0);
    float place = depth / g_WaveParams1.x * g_WaveParams1.z + g_SceneTime.z * 2.0 + 0.15 * sin(dot(position.xz, vec2(0.35, 0.23))) + ripple;
    float crest = 1.0 - abs(fract(place) * 2.0 - 1.0);
    return pow(crest, 12.0) * near * near * g_WaveParams1.w * 3.0;
}

void main()
{
    Point p = ReadPoint();
    vec3 way = _WorldSpaceCameraPos.xyz - p.position;
    float away = length(way);
    // Who looks up from under the water has it before the surface, not behind it. Only the upper side can be seen so.
    bool isAbove = gl_FrontFacing;
    if (!isAbove && p.normal.y < 0.5)
        discard;
    float depth = isAbove ? DepthAt(p.position) : away;
    vec3 clear = ClearOf(depth);
#ifdef TRANSPARENT_SHADOW_RECEIVER
    color = vec4(0.0);
    shownThrough = vec4(clear, 1.0);
    return;
#endif
    vec2 drift = vec2(0.4, 0.24) * g_SceneTime.y;
    vec3 wide = UnpackNormal(texture(_BumpMap, p.uv + drift), _BumpScale);
    vec3 small = UnpackNormal(texture(_BumpMap, p.uv.yx * 2.7 - drift * 2.0), _BumpScale * 0.8);
    vec3 waves = wide + small;
    // Far waves are smaller than a pixel and would only glitter.
    waves.xy *= 1.0 / (1.0 + away * 0.015);

    Surface s = NewSurface(vec3(0.0), 1.0, MappedNormal(p, normalize(waves)));
    s.smoothness = 1.0 - g_WaterParams2.w;
    vec3 toEye = way / away;
    vec3 sun = MainLight(s, p.position);
    float slant = 1.0 - clamp(dot(s.normal, toEye), 0.0, 1.0);
    // From below the sky is seen in a round window; around it the surface mirrors the water.
    float mirrored = isAbove ? mix(pow(slant, 5.0), 1.0, g_WaterParams1.w) : smoothstep(0.28, 0.4, slant);
    vec3 light = AmbientLight(vec3(0.0, 1.0, 0.0)) + sun * max(_MainLightPosition.y, 0.0);

    // The last of each wave runs up the shore and back, a high one farther.
    float reach = 0.88 * g_WaveParams1.y * g_WaveParams2.x * (1.0 + 0.7 * sin(g_SceneTime.z * 9.0 + dot(p.position.xz, vec2(0.35, 0.23)) + wide.x * 20.0));
    float foam = smoothstep(reach, reach * 0.3, depth) * smoothstep(0.0, 0.01, depth);
    foam = foam * clamp(g_WaveParams2.y + small.x * 12.0, 0.0, 1.0) + Breakers(depth, p.position, wide.x * 3.0);
    foam = isAbove ? clamp(pow(clamp(foam, 0.0, 1.0), 2.0 * g_WaveParams2.z), 0.0, 1.0) : 0.0;

    vec3 water = mix(g_WaterColorShore.rgb * 0.12, g_WaterColorDepth.rgb, clamp(depth / g_WaterParams1.x, 0.0, 1.0));
    vec3 body = water * light * (1.0 - clear) * (0.5 * g_WaterParams1.y);
    vec3 toSun = g_WaterParams2.xyz * inversesqrt(max(dot(g_WaterParams2.xyz, g_WaterParams2.xyz), 1e-6));
    vec3 shine = isAbove ? Mirrored(s, p.position, toEye) * mirrored + Reflected(s, toEye, toSun, sun) : g_WaterColorDepth.rgb * light * mirrored;
    vec3 through = clear * ((1.0 - mirrored) * (1.0 - foam));
    vec3 own = mix(body * (1.0 - mirrored) + shine, light * 0.7, foam);
    color = vec4(ThroughAir(own, 1.0 - through, p.position), 1.0);
    shownThrough = vec4(through, 1.0);
}
