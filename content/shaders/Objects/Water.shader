// A still water: clear at the shore, dark where it is deep (the vertex colour's alpha), rippled by two layers of waves.
@queue Transparent
@property texture2D _BumpMap = normal
@property float _BumpScale = 0.12
@property color _ShallowColor = 0.12 0.25 0.27 1
@property color _DeepColor = 0.01 0.04 0.06 1
@property float _Smoothness = 0.95
@property float _Speed = 0.02
@include "ObjectShader.glsl"
#define GLASSY
#define MIRRORS_SCENE

#ifdef VERTEX
vec3 MovedVertex(vec3 position) { return position; }
#else
void CutOut(Point p) { }

Surface ReadSurface(Point p)
{
    float depth = p.color.a;
    vec2 drift = vec2(_Time.y * _Speed, _Time.y * _Speed * 0.6);
    vec3 waves = UnpackNormal(texture(_BumpMap, p.uv + drift), _BumpScale)
        + UnpackNormal(texture(_BumpMap, p.uv.yx * 1.7 - drift), _BumpScale * 0.7);
    // Far waves are smaller than a pixel and would only glitter.
    float away = distance(p.position, _WorldSpaceCameraPos.xyz);
    waves.xy *= 1.0 / (1.0 + away * 0.015);
    vec3 color = mix(_ShallowColor.rgb, _DeepColor.rgb, depth);
    Surface s = NewSurface(color, mix(0.3, 0.97, sqrt(depth)) * smoothstep(0.0, 0.03, depth), MappedNormal(p, normalize(waves)));
    s.smoothness = _Smoothness;
    return s;
}
#endif

@pass Forward
@tag LightMode UniversalForward
@blend SrcAlpha OneMinusSrcAlpha One OneMinusSrcAlpha
@depth LessEqual keep
@include "passes/Lit.glsl"
