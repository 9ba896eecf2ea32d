// The clocks of the frame, in seconds.
layout(std140) uniform Time
{
    vec4 _Time; // t / 20, t, 2t, 3t
    vec4 _SinTime; // of t / 8, t / 4, t / 2, t
    vec4 _CosTime;
    vec4 _DeltaTime; // dt, 1 / dt, smoothed dt, 1 / smoothed dt
    vec4 _TimeParameters; // t, sin t, cos t
    vec4 _UnscaleTime; // as _Time, unscaled, modulo 314.15
};
