// Glass and similar materials: the background is visible, and highlights and reflections are as strong as on opaque objects.
@queue Transparent
@include "ObjectShader.glsl"
#define GLASSY
@include "LitSurface.glsl"

@pass Forward
@tag LightMode UniversalForward
@cull _Cull
@blend SrcAlpha OneMinusSrcAlpha One OneMinusSrcAlpha
@depth LessEqual keep
@include "passes/Lit.glsl"
