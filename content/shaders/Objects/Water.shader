// A lake: clear at the shore, dark where it is deep, moved by waves of two sizes that run out in a thin line of foam.
@queue 2900 // before all that is see-through, which is seen above it
@property texture2D _BumpMap = normal
@property float _BumpScale = 0.14
@property float _Speed = 0.02
@property texture2D _LandMap = black // alpha: how high the land lies above the water, as Objects/Ground has it
@property vector _LandArea = 0.0025 0.5 0 0
@property vector _Absorption = 0.7 0.3 0.36 0 // the share of red, green and blue that is lost in a unit of water
@property color _DeepColor = 0.07 0.16 0.16 1 // the light that comes back from deep water
@property float _Smoothness = 0.95
@include "ObjectShader.glsl"
#define MIRRORS_SCENE

#ifdef VERTEX
vec3 MovedVertex(vec3 position) { return position; }
#endif

@pass Forward
@tag LightMode UniversalForward
@blend One Src1Color Zero One
@depth LessEqual keep
@include "passes/Points.glsl"

@fragment
#include "Lighting.glsl"
layout(location = 0, index = 0) out vec4 color;
layout(location = 0, index = 1) out vec4 shownThrough; // the share of what lies below that is seen

float DepthAt(vec3 position)
{
    float level = texture(_LandMap, position.xz * _LandArea.x + _LandArea.y).a * 2.0 - 1.0;
    return max(-4.0 * level * abs(level), 0.0);
}

void main()
{
    Point p = ReadPoint();
    float depth = DepthAt(p.position);
    vec3 clear = exp(-_Absorption.rgb * (depth * 1.6));
#ifdef TRANSPARENT_SHADOW_RECEIVER
    color = vec4(0.0);
    shownThrough = vec4(clear, 1.0);
    return;
#endif
    vec2 drift = vec2(_Time.y * _Speed, _Time.y * _Speed * 0.6);
    vec3 wide = UnpackNormal(texture(_BumpMap, p.uv + drift), _BumpScale);
    vec3 small = UnpackNormal(texture(_BumpMap, p.uv.yx * 2.7 - drift * 2.0), _BumpScale * 0.8);
    vec3 waves = wide + small;
    // Far waves are smaller than a pixel and would only glitter.
    vec3 way = _WorldSpaceCameraPos.xyz - p.position;
    float away = length(way);
    waves.xy *= 1.0 / (1.0 + away * 0.015);

    Surface s = NewSurface(vec3(0.0), 1.0, MappedNormal(p, normalize(waves)));
    s.smoothness = _Smoothness;
    vec3 toEye = way / away;
    vec3 sun = MainLight(p.position);
    float slant = 1.0 - clamp(dot(s.normal, toEye), 0.0, 1.0);
    float mirrored = 0.02 + 0.98 * pow(slant, 5.0);
    vec3 light = AmbientLight(vec3(0.0, 1.0, 0.0)) + sun * max(_MainLightPosition.y, 0.0);

    // The last of each wave runs up the shore and back.
    float reach = 0.05 + 0.035 * sin(_Time.y * 0.9 + dot(p.position.xz, vec2(0.35, 0.23)) + wide.x * 20.0);
    float foam = smoothstep(reach, reach * 0.3, depth) * smoothstep(0.0, 0.01, depth) * clamp(0.5 + small.x * 12.0, 0.0, 1.0);

    vec3 body = _DeepColor.rgb * light * (1.0 - clear);
    vec3 shine = Mirrored(s, toEye) * mirrored + Reflected(s, toEye, _MainLightPosition.xyz, sun);
    vec3 through = clear * ((1.0 - mirrored) * (1.0 - foam));
    vec3 own = mix(body * (1.0 - mirrored) + shine, light * 0.7, foam);
    color = vec4(ThroughAir(own, 1.0 - through, p.position), 1.0);
    shownThrough = vec4(through, 1.0);
}
