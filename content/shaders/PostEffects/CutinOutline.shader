// The outline of figures in a cut-in; the stencil keeps it off the figures themselves.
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
