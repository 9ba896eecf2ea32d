// The times of the current frame, in seconds.
layout(std140) uniform Time
{
    vec4 _Time; // t / 20, t, 2t, 3t
    vec4 _SinTime; // the sine of t / 8, t / 4, t / 2 and t
    vec4 _CosTime;
    vec4 _DeltaTime; // dt, 1 / dt, smoothed dt, 1 / smoothed dt
    vec4 _TimeParameters; // t, sin t, cos t
    vec4 _UnscaleTime; // like _Time, unscaled, modulo 314.15
};
