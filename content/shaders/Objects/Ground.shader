// Terrain with blended layers.
@tag UniversalMaterialType Lit
@queue 2460 // after the objects on the terrain, so that hidden pixels are not lit
// 1 if the terrain can move and its texture positions are relative to an origin: see MovableTerrainComponent.
@property float _EnableRelativeCoord = 0
@property vector _RelativeOriginal = 0 0 0 0
@include "ObjectShader.glsl"
@include "GroundTiles.glsl"
@include "GroundLayers.glsl"
#define MATTE

#ifdef VERTEX
vec3 MovedVertex(vec3 position) { return position; }
#else
void CutOut(Point p) { }

Ground BlendGround(vec2 position) { return BlendLayers(position); }

Surface ReadSurface(Point p)
{
    vec2 position = p.position.xz - _RelativeOriginal.xz * _EnableRelativeCoord;
    Ground g = ReadGround(position);
    // The slopes of the terrain are along x and z, regardless of the rotation of the mesh.
    vec2 alongX = vec2(p.normal.y, -p.normal.x);
    p.tangent = vec4(alongX * inversesqrt(max(dot(alongX, alongX), 1e-6)), 0.0, -1.0);
    Surface s = NewSurface(ApplyMacroMap(g.albedo, position), 1.0, MappedNormal(p, normalize(vec3(g.slope, 1.0))));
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
