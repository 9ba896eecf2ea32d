// People and animals.
@tag UniversalMaterialType Lit
@queue Geometry
@include "Figure.glsl"
@include "LitSurface.glsl"

@pass Forward
@tag LightMode UniversalForward
@cull _Cull
@include "passes/Lit.glsl"

@include "passes/GBuffer.glsl"
@include "passes/Depth.glsl"
@include "passes/Outline.glsl"
