// A pass that mixes a noisy picture with the mean of earlier ones. Needs the switch _HAS_HISTORY.
@pass Mean
@depth off
@include "FullScreen.glsl"
#include "Reprojection.glsl"
uniform sampler2D _TemporyCurr, _TemporyPrev, _CameraDepthTexture;
uniform vec4 _TemporyParam; // how far the past may differ; how much it counts; how much less for a motion across the picture
uniform float _TemporyDownScale;
out vec4 color;

void main()
{
    ivec2 place = ivec2(gl_FragCoord.xy), last = textureSize(_TemporyCurr, 0) - 1;
    vec4 now = texelFetch(_TemporyCurr, place, 0), sum = vec4(0.0), squares = vec4(0.0);
    for (int i = 0; i < 9; i++)
    {
        vec4 other = texelFetch(_TemporyCurr, clamp(place + ivec2(i % 3, i / 3) - 1, ivec2(0), last), 0);
        sum += other;
        squares += other * other;
    }
    float depth = texelFetch(_CameraDepthTexture, ivec2(gl_FragCoord.xy / _TemporyDownScale), 0).r;
    vec2 motion = CameraMotion(uv, depth), before = uv - motion;
    if (!_HAS_HISTORY || any(lessThan(before, vec2(0.0))) || any(greaterThan(before, vec2(1.0))))
    {
        color = now;
        return;
    }
    vec4 mean = sum / 9.0;
    vec4 allowed = sqrt(max(squares / 9.0 - mean * mean, 0.0)) * _TemporyParam.x + 1e-3;
    vec4 past = clamp(texture(_TemporyPrev, before), mean - allowed, mean + allowed);
    color = mix(now, past, clamp(_TemporyParam.y - length(motion) * _TemporyParam.z, 0.0, 0.99));
}
