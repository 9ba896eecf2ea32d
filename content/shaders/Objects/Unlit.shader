// A texture and a color without lighting.
@tag UniversalMaterialType Unlit
@queue Geometry
@property texture2D _BaseMap = white
@property vector _BaseMap_ST = 1 1 0 0
@property color _BaseColor = 1 1 1 1
@property float _Cutoff = 0.5
@property float _SrcBlend = 1
@property float _DstBlend = 0
@property float _ZWrite = 1
@keywords _ALPHATEST_ON
@include "ObjectShader.glsl"

#ifdef VERTEX
vec3 MovedVertex(vec3 position) { return position; }
#else
vec4 BaseColor(Point p) { return texture(_BaseMap, p.uv * _BaseMap_ST.xy + _BaseMap_ST.zw) * _BaseColor * p.color; }

void CutOut(Point p)
{
#ifdef _ALPHATEST_ON
    if (BaseColor(p).a < _Cutoff)
        discard;
#endif
}

// The deferred path stores the color as emission, which it does not change.
Surface ReadSurface(Point p)
{
    Surface s = NewSurface(vec3(0.0), 1.0, p.normal);
    s.emission = BaseColor(p).rgb;
    s.smoothness = 0.0;
    s.occlusion = 0.0;
    return s;
}
#endif

@pass Unlit
@tag LightMode SRPDefaultUnlit
@cull _Cull
@blend _SrcBlend _DstBlend
@depth LessEqual _ZWrite
@include "passes/Points.glsl"

@fragment
out vec4 color;

void main()
{
    Point p = ReadPoint();
    CutOut(p);
    color = BaseColor(p);
    color.rgb = ApplyAir(color.rgb, HiddenFraction(color.a, _SrcBlend, _DstBlend), p.position);
}

@include "passes/GBuffer.glsl"
@include "passes/Depth.glsl"
