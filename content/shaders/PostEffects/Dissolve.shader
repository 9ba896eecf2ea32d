// Blends from one image to another in growing patches.
@property texture2D _DisTex0 = black
@property texture2D _DisTex1 = black
@property float _Threshold = 0 // 0 for the first image, 1 for the second one
#include "Camera.glsl"
#ifndef VERTEX
const float softness = 0.12;

float Random(vec2 cell) { return fract(sin(dot(cell, vec2(127.1, 311.7))) * 43758.5453); }

float Noise(vec2 position)
{
    vec2 cell = floor(position);
    vec2 weight = smoothstep(0.0, 1.0, position - cell);
    float low = mix(Random(cell), Random(cell + vec2(1.0, 0.0)), weight.x);
    float high = mix(Random(cell + vec2(0.0, 1.0)), Random(cell + 1.0), weight.x);
    return mix(low, high, weight.y);
}
#endif

@pass Dissolve
@depth off
@include "FullScreen.glsl"
out vec4 color;

void main()
{
    vec2 position = uv * vec2(_ScreenParams.x / _ScreenParams.y, 1.0) * 5.0;
    float delay = (Noise(position) * 4.0 + Noise(position * 2.7) * 2.0 + Noise(position * 7.3)) / 7.0;
    float fraction = clamp((_Threshold * (1.0 + softness) - delay) / softness, 0.0, 1.0);
    color = vec4(mix(texture(_DisTex0, uv).rgb, texture(_DisTex1, uv).rgb, fraction), 1.0);
}
