// The glow of bright things, spread from level to level by a few reads.
@switches _BLOOM_HQ _USE_RGBM
// How far the places are that a blur reads. The usual scatter is 0.7, which _Params.x tells as 0.68.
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
