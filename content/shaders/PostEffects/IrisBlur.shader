// A blur that increases towards the edges of the screen.
#include "Camera.glsl"

@pass Blur
@depth off
@include "FullScreen.glsl"
uniform sampler2D _SourceTex;
uniform vec4 _Params1; // number of samples, radius, start of the blur
uniform vec4 _Params2; // the size of a pixel
out vec4 color;

void main()
{
    vec2 position = uv * 2.0 - 1.0;
    float strength = clamp(dot(position, position) * _Params1.z - 0.1, 0.0, 1.0);
    vec2 radius = _Params2.xy * _Params1.y * strength * 6.0;
    // Distribute the samples on a disc with the golden angle.
    vec4 sum = texture(_SourceTex, uv);
    int sampleCount = int(_Params1.x);
    for (int i = 1; i < sampleCount; i++)
    {
        float angle = float(i) * 2.3999632;
        sum += texture(_SourceTex, uv + vec2(cos(angle), sin(angle)) * radius * sqrt(float(i) / float(sampleCount)));
    }
    color = sum / float(sampleCount);
}
