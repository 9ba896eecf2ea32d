// Blurs a picture widely on its way to a small size and back.
#include "Camera.glsl"

@pass Down
@depth off
@include "FullScreen.glsl"
#include "DualKawase.glsl"
uniform sampler2D _SourceTex;
uniform float _Offset;
out vec4 color;
void main() { color = vec4(KawaseDown(_SourceTex, uv, _Offset), 1.0); }

@pass Up
@depth off
@include "FullScreen.glsl"
#include "DualKawase.glsl"
uniform sampler2D _SourceTex;
uniform float _Offset;
out vec4 color;
void main() { color = vec4(KawaseUp(_SourceTex, uv, _Offset), 1.0); }
