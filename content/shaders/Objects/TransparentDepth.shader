// Like Objects/Transparent, but also writes depth. Use it for objects that cover their own back side, such as hair.
@queue Transparent
@include "ObjectShader.glsl"
@include "LitSurface.glsl"

@pass Forward
@tag LightMode UniversalForwardTransparentRWDepth
@cull _Cull
@blend SrcAlpha OneMinusSrcAlpha One OneMinusSrcAlpha
@depth LessEqual write
@include "passes/Lit.glsl"
