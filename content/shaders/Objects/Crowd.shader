// The counterpart of Objects/Lit for crowds. Crowds select the passes by their indices.
@include "BakedPose.glsl"
@include "LitSurface.glsl"

@pass Forward
@cull _Cull
@include "passes/Lit.glsl"

@include "passes/Depth.glsl"
