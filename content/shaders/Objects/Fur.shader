// Short fur. The base layer is drawn like other objects. Objects tagged "Fur" are drawn again in several shells with fewer and
// fewer hairs.
@tag UniversalMaterialType Lit
@queue Geometry
@property texture2D _HairMap = gray // the length of each hair
@property float _HairDensity = 12
@property float _FurLength = 0.06
@include "ObjectShader.glsl"
uniform float _FurOffset; // the position of the shell, from 0 at the skin to 1 at the tips

#define MOVES_VERTICES
#ifdef VERTEX
vec3 MovedVertex(vec3 position)
{
    vec3 normal = normalize(ObjectToWorldNormal() * inNormal);
    // The tips hang down.
    return position + (normal + vec3(0.0, -0.4 * _FurOffset, 0.0)) * (_FurOffset * _FurLength);
}
#endif
@include "LitSurface.glsl"
#ifndef VERTEX
Surface ReadFur(Point p)
{
    if (_FurOffset > 0.0 && texture(_HairMap, p.uv * _HairDensity).r < _FurOffset)
        discard;
    Surface s = ReadSurface(p);
    // The roots are darker because they receive less light.
    s.albedo *= 0.45 + 0.55 * _FurOffset;
    s.smoothness = 0.1;
    return s;
}
#define ReadSurface ReadFur
#endif

@pass Forward
@tag LightMode UniversalForward
@cull _Cull
@include "passes/Lit.glsl"

@include "passes/GBuffer.glsl"
@include "passes/Depth.glsl"
