// The outline of characters in a cut-in. The stencil excludes the characters themselves.
@include "ObjectShader.glsl"
#ifdef VERTEX
vec3 MovedVertex(vec3 position) { return position; }
#else
void CutOut(Point p) { }
#endif

@pass Outline
@cull off
@depth LessEqual keep
@include "Hull.glsl"
