// Blends a single color over the whole screen by its alpha.
@property vector _fadeColor = 0 0 0 0.5
#include "Camera.glsl"

@pass Veil
@depth off
@blend SrcAlpha OneMinusSrcAlpha Zero One
@include "FullScreen.glsl"
out vec4 color;
void main() { color = _fadeColor; }
