// Land: the vertex colour says how much of it is covered with the second, third and fourth layer; the rest shows the first.
// Each layer has a colour map, whose alpha is the smoothness, and a normal map.
@tag UniversalMaterialType Lit
@queue Geometry
@property texture2D _Layer0 = gray
@property texture2D _Layer1 = gray
@property texture2D _Layer2 = gray
@property texture2D _Layer3 = gray
@property texture2D _Normal0 = normal
@property texture2D _Normal1 = normal
@property texture2D _Normal2 = normal
@property texture2D _Normal3 = normal
@property vector _LayerTiling = 1 1 1 1
@property float _BumpScale = 1
@property float _Cull = 2
@include "ObjectShader.glsl"

#ifdef VERTEX
vec3 MovedVertex(vec3 position) { return position; }
#else
void CutOut(Point p) { }

// The layer at two sizes, so that its repetition does not show from far away.
vec4 Layer(sampler2D map, vec2 uv)
{
    vec4 large = texture(map, uv.yx * 0.23);
    vec4 near = texture(map, uv);
    return vec4(near.rgb * mix(vec3(1.0), large.rgb / max(textureLod(map, vec2(0.5), 20.0).rgb, vec3(0.01)), 0.6), near.a);
}

Surface ReadSurface(Point p)
{
    vec4 weights = vec4(1.0 - p.color.r - p.color.g - p.color.b, p.color.rgb);
    vec4 base = vec4(0.0);
    vec3 normal = vec3(0.0);
    if (weights.x > 0.01)
    {
        base += Layer(_Layer0, p.uv * _LayerTiling.x) * weights.x;
        normal += UnpackNormal(texture(_Normal0, p.uv * _LayerTiling.x), _BumpScale) * weights.x;
    }
    if (weights.y > 0.01)
    {
        base += Layer(_Layer1, p.uv * _LayerTiling.y) * weights.y;
        normal += UnpackNormal(texture(_Normal1, p.uv * _LayerTiling.y), _BumpScale) * weights.y;
    }
    if (weights.z > 0.01)
    {
        base += Layer(_Layer2, p.uv * _LayerTiling.z) * weights.z;
        normal += UnpackNormal(texture(_Normal2, p.uv * _LayerTiling.z), _BumpScale) * weights.z;
    }
    if (weights.w > 0.01)
    {
        base += Layer(_Layer3, p.uv * _LayerTiling.w) * weights.w;
        normal += UnpackNormal(texture(_Normal3, p.uv * _LayerTiling.w), _BumpScale) * weights.w;
    }
    Surface s = NewSurface(base.rgb, 1.0, MappedNormal(p, normalize(normal + vec3(0.0, 0.0, 0.001))));
    s.smoothness = base.a;
    return s;
}
#endif

@pass Forward
@tag LightMode UniversalForward
@include "passes/Lit.glsl"

@include "passes/GBuffer.glsl"
@include "passes/Depth.glsl"
