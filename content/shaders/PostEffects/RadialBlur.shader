// Blurs the image away from a point or in a single direction.
@switches DIRECTION HAS_MASK
#include "Camera.glsl"

@pass Blur
@depth off
@include "FullScreen.glsl"
#include "Pattern.glsl"
uniform sampler2D _SourceTex, _MaskTex;
uniform vec4 _Params; // distance, position, random number
out vec4 color;

void main()
{
    const int SampleCount = 12;
    vec2 direction = DIRECTION ? _Params.yz - 0.5 : _Params.yz - uv;
    if (DIRECTION && dot(direction, direction) < 1e-6)
        direction = vec2(0.5, 0.0);
    direction *= _Params.x * 0.5;
    if (HAS_MASK)
        direction *= texture(_MaskTex, uv).r;
    // Dithering shifts the samples of each pixel. Without it, separate copies of the image would be visible.
    float start = fract(Dither() + _Params.w);
    vec4 sum = vec4(0.0);
    for (int i = 0; i < SampleCount; i++)
        sum += texture(_SourceTex, uv + direction * ((float(i) + start) / float(SampleCount)));
    color = sum / float(SampleCount);
}
