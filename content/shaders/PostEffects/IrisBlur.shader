// Blurs the picture more and more towards its sides.
#include "Camera.glsl"

@pass Blur
@depth off
@include "FullScreen.glsl"
uniform sampler2D _SourceTex;
uniform vec4 _Params1; // reads, reach, how soon the blur begins
uniform vec4 _Params2; // the size of a pixel
out vec4 color;

void main()
{
    vec2 place = uv * 2.0 - 1.0;
    float blurred = clamp(dot(place, place) * _Params1.z - 0.1, 0.0, 1.0);
    vec2 reach = _Params2.xy * _Params1.y * blurred * 6.0;
    // Places on a disc, each a golden angle after the one before.
    vec4 sum = texture(_SourceTex, uv);
    int reads = int(_Params1.x);
    for (int i = 1; i < reads; i++)
    {
        float angle = float(i) * 2.3999632;
        sum += texture(_SourceTex, uv + vec2(cos(angle), sin(angle)) * reach * sqrt(float(i) / float(reads)));
    }
    color = sum / float(reads);
}
