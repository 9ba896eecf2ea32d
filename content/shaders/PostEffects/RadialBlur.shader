// Draws the picture out: away from a place, or all one way.
@switches DIRECTION HAS_MASK
#include "Camera.glsl"

@pass Blur
@depth off
@include "FullScreen.glsl"
#include "Pattern.glsl"
uniform sampler2D _SourceTex, _MaskTex;
uniform vec4 _Params; // how far, the place, a random number
out vec4 color;

void main()
{
    const int Reads = 12;
    vec2 way = DIRECTION ? _Params.yz - 0.5 : _Params.yz - uv;
    if (DIRECTION && dot(way, way) < 1e-6)
        way = vec2(0.5, 0.0);
    way *= _Params.x * 0.5;
    if (HAS_MASK)
        way *= texture(_MaskTex, uv).r;
    // Between the places of its neighbours each pixel reads its own ones, or their pictures would be seen one by one.
    float start = fract(Pattern() + _Params.w);
    vec4 sum = vec4(0.0);
    for (int i = 0; i < Reads; i++)
        sum += texture(_SourceTex, uv + way * ((float(i) + start) / float(Reads)));
    color = sum / float(Reads);
}
