// A pass that blends a noisy image with the results of earlier frames. Requires the switch _HAS_HISTORY.
@pass Mean
@depth off
@include "FullScreen.glsl"
#include "Reprojection.glsl"
uniform sampler2D _TemporyCurr, _TemporyPrev, _CameraDepthTexture;
// The allowed deviation of the history, its weight, and the reduction of the weight by motion on the screen.
uniform vec4 _TemporyParam;
uniform float _TemporyDownScale;
out vec4 color;

void main()
{
    ivec2 texel = ivec2(gl_FragCoord.xy), last = textureSize(_TemporyCurr, 0) - 1;
    vec4 current = texelFetch(_TemporyCurr, texel, 0), sum = vec4(0.0), squares = vec4(0.0);
    for (int i = 0; i < 9; i++)
    {
        vec4 neighbor = texelFetch(_TemporyCurr, clamp(texel + ivec2(i % 3, i / 3) - 1, ivec2(0), last), 0);
        sum += neighbor;
        squares += neighbor * neighbor;
    }
    float depth = texelFetch(_CameraDepthTexture, ivec2(gl_FragCoord.xy / _TemporyDownScale), 0).r;
    vec2 motion = CameraMotion(uv, depth), previousUV = uv - motion;
    if (!_HAS_HISTORY || any(lessThan(previousUV, vec2(0.0))) || any(greaterThan(previousUV, vec2(1.0))))
    {
        color = current;
        return;
    }
    vec4 mean = sum / 9.0;
    vec4 deviation = sqrt(max(squares / 9.0 - mean * mean, 0.0)) * _TemporyParam.x + 1e-3;
    vec4 previous = clamp(texture(_TemporyPrev, previousUV), mean - deviation, mean + deviation);
    color = mix(current, previous, clamp(_TemporyParam.y - length(motion) * _TemporyParam.z, 0.0, 0.99));
}
