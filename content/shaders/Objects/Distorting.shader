// Distorts the background. Use it on the layer "Distortion". The texture and the alpha of the color define the strength.
@queue Transparent
@property texture2D _BaseMap = white
@property color _BaseColor = 1 1 1 1
@include "ObjectShader.glsl"
#ifdef VERTEX
vec3 MovedVertex(vec3 position) { return position; }
#endif

@pass Mask
@tag LightMode UniversalForward
@cull _Cull
@blend One One
@depth LessEqual keep
@include "passes/Points.glsl"

@fragment
out vec4 color;
void main() { color = vec4(texture(_BaseMap, pointUV).r * _BaseColor.a * pointColor.a); }
