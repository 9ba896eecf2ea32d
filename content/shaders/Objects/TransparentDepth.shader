// As Objects/Transparent, for things that hide their own back, such as hair: they write depth too.
@queue Transparent
@include "ObjectShader.glsl"
@include "LitSurface.glsl"

@pass Forward
@tag LightMode UniversalForwardTransparentRWDepth
@cull _Cull
@blend SrcAlpha OneMinusSrcAlpha One OneMinusSrcAlpha
@depth LessEqual write
@include "passes/Lit.glsl"
