// What Objects/Lit is for single figures. Crowds are drawn by the numbers of the passes.
@include "BakedPose.glsl"
@include "LitSurface.glsl"

@pass Forward
@cull _Cull
@include "passes/Lit.glsl"

@include "passes/Depth.glsl"
