// The glow of bright things, spread from level to level by a few reads.
@switches _BLOOM_HQ _USE_RGBM
@include "BrightParts.glsl"

@pass Down
@depth off
@include "FullScreen.glsl"
#include "DualKawase.glsl"
uniform sampler2D _SourceTex;
uniform float _BlommOffset;
out vec4 color;
void main() { color = vec4(KawaseDown(_SourceTex, uv, _BlommOffset).rgb, 1.0); }

@pass Up
@depth off
@include "FullScreen.glsl"
#include "DualKawase.glsl"
uniform sampler2D _SourceTex;
uniform float _BlommOffset;
out vec4 color;
void main() { color = vec4(KawaseUp(_SourceTex, uv, _BlommOffset).rgb, 1.0); }
