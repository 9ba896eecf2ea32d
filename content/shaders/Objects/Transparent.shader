// Glass and the like: what is behind shines through, highlights and reflections stay as strong as on solid things.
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
