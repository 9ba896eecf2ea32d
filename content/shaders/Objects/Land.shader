// The mesh of a wide land. Its heights and its colours come from files in tiles; where there is no colour yet, one picture of the whole
// land stands in. Cameras without tiles see the layers of the chunks around them.
@tag UniversalMaterialType Lit
@queue 2460 // after everything that stands on it: what is hidden costs no light
@property float _LandSmoothness = 0.15
@switches LAND_LAYERS // the material has those of a chunk, and no picture of the whole land
@include "ObjectShader.glsl"
@include "GroundTiles.glsl"
@include "GroundLayers.glsl"
@include "LandShape.glsl"
#define MATTE

#ifdef VERTEX
vec3 MovedVertex(vec3 position) { return LandCorner(position.xz, InstanceValues()); }
#else
void CutOut(Point p) { }

Ground BlendGround(vec2 place)
{
    vec3 normal = GroundNormal(place);
    if (LAND_LAYERS)
    {
        Ground g = BlendLayers(place);
        return Ground(g.albedo, g.slope + normal.xz / normal.y, g.smoothness);
    }
    return Ground(texture(_LandMap, place * _LandArea.x + _LandArea.yz).rgb, normal.xz / normal.y, _LandSmoothness);
}

// The mesh is flat before it is lifted: what is on its tiles says how the land is inclined.
Surface ReadSurface(Point p)
{
    Ground g = ReadGround(p.position.xz);
    Surface s = NewSurface(WithPatches(g.albedo, p.position.xz), 1.0, normalize(vec3(g.slope.x, 1.0, g.slope.y)));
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
