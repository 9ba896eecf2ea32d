// Land that is blended of layers.
@tag UniversalMaterialType Lit
@queue 2460 // after everything that stands on it: what is hidden costs no light
@property float _EnableRelativeCoord = 0 // 1: a piece that is moved, its places count from what it stands on: see MovableTerrainComponent
@property vector _RelativeOriginal = 0 0 0 0
@include "ObjectShader.glsl"
@include "GroundTiles.glsl"
@include "GroundLayers.glsl"
#define MATTE

#ifdef VERTEX
vec3 MovedVertex(vec3 position) { return position; }
#else
void CutOut(Point p) { }

Ground BlendGround(vec2 place) { return BlendLayers(place); }

Surface ReadSurface(Point p)
{
    vec2 place = p.position.xz - _RelativeOriginal.xz * _EnableRelativeCoord;
    Ground g = ReadGround(place);
    // Its slopes go along x and z, however the mesh is turned.
    vec2 alongX = vec2(p.normal.y, -p.normal.x);
    p.tangent = vec4(alongX * inversesqrt(max(dot(alongX, alongX), 1e-6)), 0.0, -1.0);
    Surface s = NewSurface(WithPatches(g.albedo, place), 1.0, MappedNormal(p, normalize(vec3(g.slope, 1.0))));
    s.smoothness = g.smoothness;
    Wet(s, p.position);
    return s;
}
#endif

@pass Forward
@tag LightMode UniversalForward
@include "passes/Lit.glsl"

@include "passes/GBuffer.glsl"
@include "passes/Depth.glsl"
@include "passes/GroundTile.glsl"
