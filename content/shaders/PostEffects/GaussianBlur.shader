// A Gaussian blur, first horizontal and then vertical.
#include "Camera.glsl"
uniform sampler2D _SourceTex;
uniform float _DownSampleValue;
#ifndef VERTEX
// Returns the weighted average of seven samples in a line.
vec4 Row(vec2 uv, vec2 step)
{
    const float weights[4] = float[](0.324, 0.232, 0.0855, 0.0205);
    vec4 sum = texture(_SourceTex, uv) * weights[0];
    for (int i = 1; i < 4; i++)
        sum += (texture(_SourceTex, uv - step * i) + texture(_SourceTex, uv + step * i)) * weights[i];
    return sum;
}
#endif

@pass Copy
@depth off
@include "FullScreen.glsl"
out vec4 color;
void main() { color = texture(_SourceTex, uv); }

@pass Sideways
@depth off
@include "FullScreen.glsl"
out vec4 color;
void main() { color = Row(uv, vec2(_DownSampleValue / float(textureSize(_SourceTex, 0).x), 0.0)); }

@pass Upwards
@depth off
@include "FullScreen.glsl"
out vec4 color;
void main() { color = Row(uv, vec2(0.0, _DownSampleValue / float(textureSize(_SourceTex, 0).y))); }
