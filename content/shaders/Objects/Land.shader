// The mesh of open-world terrain. Heights and colors are loaded in tiles. Until the color tiles are loaded, a single texture of
// the whole terrain is used. Cameras without tiles draw the layers of the surrounding chunks.
@tag UniversalMaterialType Lit
@queue 2460 // after the objects on the terrain, so that hidden pixels are not lit
@property float _LandSmoothness = 0.15
@switches LAND_LAYERS // the material has the layers of a chunk and no texture of the whole terrain
@include "ObjectShader.glsl"
@include "GroundTiles.glsl"
@include "GroundLayers.glsl"
@include "LandShape.glsl"
#define MATTE

#ifdef VERTEX
vec3 MovedVertex(vec3 position) { return LandCorner(position.xz, InstanceValues()); }
#else
void CutOut(Point p) { }

Ground BlendGround(vec2 position)
{
    vec3 normal = GroundNormal(position);
    if (LAND_LAYERS)
    {
        Ground g = BlendLayers(position);
        return Ground(g.albedo, g.slope + normal.xz / normal.y, g.smoothness);
    }
    return Ground(texture(_LandMap, position * _LandArea.x + _LandArea.yz).rgb, normal.xz / normal.y, _LandSmoothness);
}

// The mesh is flat before its vertices are raised, so the terrain normal comes from the tiles.
Surface ReadSurface(Point p)
{
    Ground g = ReadGround(p.position.xz);
    Surface s = NewSurface(ApplyMacroMap(g.albedo, p.position.xz), 1.0, normalize(vec3(g.slope.x, 1.0, g.slope.y)));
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
