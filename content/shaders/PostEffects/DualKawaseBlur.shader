// A wide blur that reduces and enlarges the image in several steps.
#include "Camera.glsl"

@pass Down
@depth off
@include "FullScreen.glsl"
#include "DualKawase.glsl"
uniform sampler2D _SourceTex;
uniform float _Offset;
out vec4 color;
// A larger offset would skip pixels while the image is reduced, and small bright objects would leave a grid pattern.
void main() { color = KawaseDown(_SourceTex, uv, 0.5 * _Offset); }

@pass Up
@depth off
@include "FullScreen.glsl"
#include "DualKawase.glsl"
uniform sampler2D _SourceTex;
uniform float _Offset;
out vec4 color;
void main() { color = KawaseUp(_SourceTex, uv, _Offset); }

// The last enlarging step. It blends with the original image while the blur fades in or out, because the reduced image is
// always soft.
@pass Last
@depth off
@include "FullScreen.glsl"
#include "DualKawase.glsl"
uniform sampler2D _SourceTex, _SharpTex;
uniform float _Offset, _Strength;
out vec4 color;

void main() { color = mix(texture(_SharpTex, uv), KawaseUp(_SourceTex, uv, _Offset), _Strength); }
