// Bloom with a dual Kawase blur, which needs few samples per level.
@switches _BLOOM_HQ _USE_RGBM
// The offset of the blur samples. The default scatter of 0.7 is passed as 0.68 in _Params.x.
#define SPREAD ((0.5 + _BlommOffset) * _Params.x / 0.68 - 0.5)
@include "BrightParts.glsl"

@pass Down
@depth off
@include "FullScreen.glsl"
#include "DualKawase.glsl"
uniform sampler2D _SourceTex;
uniform vec4 _Params;
uniform float _BlommOffset;
out vec4 color;
void main() { color = vec4(KawaseDown(_SourceTex, uv, SPREAD).rgb, 1.0); }

@pass Up
@depth off
@include "FullScreen.glsl"
#include "DualKawase.glsl"
uniform sampler2D _SourceTex;
uniform vec4 _Params;
uniform float _BlommOffset;
out vec4 color;
void main() { color = vec4(KawaseUp(_SourceTex, uv, SPREAD).rgb, 1.0); }
