// Blurs a picture widely on its way to a small size and back.
#include "Camera.glsl"

@pass Down
@depth off
@include "FullScreen.glsl"
#include "DualKawase.glsl"
uniform sampler2D _SourceTex;
uniform float _Offset;
out vec4 color;
// Where the picture gets smaller, what lies between places further apart is lost: small bright things would leave a grid.
void main() { color = KawaseDown(_SourceTex, uv, 0.5 * _Offset); }

@pass Up
@depth off
@include "FullScreen.glsl"
#include "DualKawase.glsl"
uniform sampler2D _SourceTex;
uniform float _Offset;
out vec4 color;
void main() { color = KawaseUp(_SourceTex, uv, _Offset); }

// The last step up. While the blur comes or goes the picture itself shows through: made small and large again it is soft in any case.
@pass Last
@depth off
@include "FullScreen.glsl"
#include "DualKawase.glsl"
uniform sampler2D _SourceTex, _SharpTex;
uniform float _Offset, _Strength;
out vec4 color;

void main() { color = mix(texture(_SharpTex, uv), KawaseUp(_SourceTex, uv, _Offset), _Strength); }
