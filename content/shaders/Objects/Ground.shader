// Land: see GroundLayers.glsl.
@tag UniversalMaterialType Lit
@queue 2460 // after everything that stands on it: what is hidden costs no light
@include "ObjectShader.glsl"
@include "GroundLayers.glsl"
#define MATTE

#ifdef VERTEX
vec3 MovedVertex(vec3 position) { return position; }
#else
void CutOut(Point p) { }

Ground BlendGround(vec2 place) { return BlendLayers(place); }

Surface ReadSurface(Point p)
{
    Ground g = ReadGround(p.position.xz);
    Surface s = NewSurface(g.albedo, 1.0, MappedNormal(p, normalize(vec3(g.slope, 1.0))));
    s.smoothness = g.smoothness;
    Wet(s);
    return s;
}
#endif

@pass Forward
@tag LightMode UniversalForward
@include "passes/Lit.glsl"

@include "passes/GBuffer.glsl"
@include "passes/Depth.glsl"
@include "passes/GroundTile.glsl"
