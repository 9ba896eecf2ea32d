// One picture gives way to another, in patches that grow.
@property texture2D _DisTex0 = black
@property texture2D _DisTex1 = black
@property float _Threshold = 0 // 0: the first picture, 1: the second one
#include "Camera.glsl"
#ifndef VERTEX
const float softness = 0.12;

float Grain(vec2 cell) { return fract(sin(dot(cell, vec2(127.1, 311.7))) * 43758.5453); }

float Noise(vec2 at)
{
    vec2 cell = floor(at);
    vec2 way = smoothstep(0.0, 1.0, at - cell);
    float low = mix(Grain(cell), Grain(cell + vec2(1.0, 0.0)), way.x);
    float high = mix(Grain(cell + vec2(0.0, 1.0)), Grain(cell + 1.0), way.x);
    return mix(low, high, way.y);
}
#endif

@pass Dissolve
@depth off
@include "FullScreen.glsl"
out vec4 color;

void main()
{
    vec2 at = uv * vec2(_ScreenParams.x / _ScreenParams.y, 1.0) * 5.0;
    float late = (Noise(at) * 4.0 + Noise(at * 2.7) * 2.0 + Noise(at * 7.3)) / 7.0;
    float share = clamp((_Threshold * (1.0 + softness) - late) / softness, 0.0, 1.0);
    color = vec4(mix(texture(_DisTex0, uv).rgb, texture(_DisTex1, uv).rgb, share), 1.0);
}
