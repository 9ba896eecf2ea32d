// Land: its colours from afar come from one picture of the whole of it. The vertex colour says how much of the ground is
// covered with the second, third and fourth layer, the rest shows the first: they add what is seen from near.
@tag UniversalMaterialType Lit
@queue 2460 // after everything that stands on it: what is hidden costs no light
@property texture2D _LandMap = gray // colour; alpha: how high the land lies above the water
@property vector _LandArea = 0.0025 0.5 0 0 // scale and offset from the world to that picture
@property texture2D _Details = gray // the brightness of each layer in a channel, 0.5 on average
@property texture2D _SoftSlopes = gray // x and y of the normals of the first and the second layer
@property texture2D _HardSlopes = gray // the same for the third and the fourth
@property vector _LayerSmoothness = 0.12 0.17 0.24 0.2
@property float _BumpScale = 1
@include "ObjectShader.glsl"
#define MATTE

#ifdef VERTEX
vec3 MovedVertex(vec3 position) { return position; }
#else
void CutOut(Point p) { }

Surface ReadSurface(Point p)
{
    vec4 cover = vec4(1.0 - p.color.r - p.color.g - p.color.b, p.color.rgb);
    vec4 soft = texture(_SoftSlopes, p.uv) * 2.0 - 1.0;
    vec4 hard = texture(_HardSlopes, p.uv) * 2.0 - 1.0;
    vec2 slope = soft.xy * cover.x + soft.zw * cover.y + hard.xy * cover.z + hard.zw * cover.w;
    vec3 land = texture(_LandMap, p.position.xz * _LandArea.x + _LandArea.y).rgb;
    float detail = dot(texture(_Details, p.uv), cover) * 2.0;
    Surface s = NewSurface(land * detail, 1.0, MappedNormal(p, normalize(vec3(slope * _BumpScale, 1.0))));
    s.smoothness = dot(_LayerSmoothness, cover);
    Wet(s);
    return s;
}
#endif

@pass Forward
@tag LightMode UniversalForward
@include "passes/Lit.glsl"

@include "passes/GBuffer.glsl"
@include "passes/Depth.glsl"
