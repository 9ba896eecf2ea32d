// A decal or a road on the terrain. It is baked into the terrain tiles, and drawn as a separate mesh while the terrain is drawn
// without tiles. The alpha of the vertices defines the opacity.
@tag UniversalMaterialType Lit
@queue 2461 // right after the terrain
@property texture2D _AlbedoMap = white
@property texture2D _NormalMap = normal
@property float _Alpha = 1
@property float _NormalScale = 1
@property float _Roughness = 0.8
@switches ENABLE_RVT IN_TILES
@include "ObjectShader.glsl"
#include "SharpGround.glsl"
#define MATTE

#ifdef VERTEX
// Collapse the mesh if the tiles already contain it. Otherwise raise it slightly, so that it does not sink into the terrain
// between its vertices.
vec3 MovedVertex(vec3 position) { return ENABLE_RVT && IN_TILES ? vec3(0.0) : position + vec3(0.0, 0.04, 0.0); }
#else
void CutOut(Point p) { }

Surface ReadSurface(Point p)
{
    float mipBias = TileMipBias(p.uv);
    vec4 color = texture(_AlbedoMap, p.uv, mipBias);
    vec3 normal = MappedNormal(p, UnpackNormal(texture(_NormalMap, p.uv, mipBias), _NormalScale));
    Surface s = NewSurface(color.rgb, color.a * p.color.a * _Alpha, normal);
    s.smoothness = 1.0 - _Roughness;
    Wet(s, p.position);
    return s;
}
#endif

@pass Forward
@tag LightMode UniversalForwardOnly
@depth LessEqual keep
@offset -1 -50
@blend SrcAlpha OneMinusSrcAlpha Zero One
@include "passes/Lit.glsl"

@pass PreBlend
@tag LightMode BakeToVirtualTexture
@depth off
@cull off
@blend 1: SrcAlpha OneMinusSrcAlpha Zero One

@vertex
out vec2 inTile;

void main()
{
    pointUV = inUV0.xy;
    pointColor = inColor;
    gl_Position = WorldToClip((ObjectToWorld() * vec4(inPosition, 1.0)).xyz);
    inTile = gl_Position.xy * 0.5 + 0.5;
}

@fragment
#include "PaintedSlope.glsl"
in vec2 inTile;
// The previous colors of the tile as square roots, which hardware blending would mix incorrectly.
uniform sampler2D _GroundBelow;
layout(location = 0) out vec4 groundColor;
layout(location = 1) out vec4 groundShape;

void main()
{
    vec4 color = texture(_AlbedoMap, pointUV);
    float alpha = color.a * pointColor.a * _Alpha;
    // Convert the slopes from the axes of the normal map to those of the terrain: x and z, which are right and up in the tile.
    vec3 normal = UnpackNormal(texture(_NormalMap, pointUV), _NormalScale);
    vec2 slope = normal.xy / normal.z;
    vec2 right = dFdx(pointUV), up = dFdy(pointUV);
    slope = vec2(dot(slope, right), dot(slope, up)) * inversesqrt(max(abs(right.x * up.y - right.y * up.x), 1e-12));
    vec3 background = texture(_GroundBelow, inTile).rgb;
    groundColor = vec4(sqrt(mix(background * background, color.rgb, alpha)), 1.0);
    groundShape = vec4(PaintedSlope(slope, inTile), 1.0 - _Roughness, alpha);
}
