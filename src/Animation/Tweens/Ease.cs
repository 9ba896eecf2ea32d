namespace Engine.Tweens;

/// <summary>
/// Specifies the speed curve of a tween. "In" curves start slowly, "Out" curves end slowly, and "InOut" curves do both. The
/// elastic and back curves temporarily exceed the range between start and end.
/// </summary>
[ScriptApi]
public enum Ease
{
    /// <summary>The default, which is the same as <see cref="OutQuad"/>.</summary>
    Unset,
    Linear,
    InSine,
    OutSine,
    InOutSine,
    InQuad,
    OutQuad,
    InOutQuad,
    InCubic,
    OutCubic,
    InOutCubic,
    InQuart,
    OutQuart,
    InOutQuart,
    InQuint,
    OutQuint,
    InOutQuint,
    InExpo,
    OutExpo,
    InOutExpo,
    InCirc,
    OutCirc,
    InOutCirc,
    InElastic,
    OutElastic,
    InOutElastic,
    InBack,
    OutBack,
    InOutBack,
    InBounce,
    OutBounce,
    InOutBounce,

    /// <summary>Moves to the end, back to the start and to the end again.</summary>
    Flash,
    InFlash,
    OutFlash,
    InOutFlash,
}

public static class EaseExtensions
{
    /// <summary>
    /// Returns the progress of the movement after a fraction of the time. The result is 0 at 0 and 1 at 1, but some curves exceed
    /// this range in between.
    /// </summary>
    public static float Evaluate(this Ease ease, float time)
    {
        if (time is 0f or 1f || ease == Ease.Linear)
            return time;
        if (ease is <= Ease.Unset or > Ease.InOutFlash)
            ease = Ease.OutQuad;
        if (ease == Ease.Flash)
            return TriangleWave(time);
        int code = ease - Ease.InSine - (ease > Ease.Flash ? 1 : 0);
        int curve = code / 3;
        return (code % 3) switch
        {
            0 => EvaluateIn(curve, time),
            1 => 1f - EvaluateIn(curve, 1f - time),
            _ => time < 0.5f ? EvaluateIn(curve, time * 2f) * 0.5f : 1f - EvaluateIn(curve, 2f - time * 2f) * 0.5f,
        };
    }

    /// <summary>Returns the "In" form of a curve. The other forms are derived from it.</summary>
    static float EvaluateIn(int curve, float t) =>
        curve switch
        {
            0 => 1f - MathF.Cos(t * Mathf.PI * 0.5f),
            1 => t * t,
            2 => t * t * t,
            3 => t * t * t * t,
            4 => t * t * t * t * t,
            5 => MathF.Pow(2f, 10f * (t - 1f)) - (1f - t) / 1024f,
            6 => 1f - MathF.Sqrt(MathF.Max(1f - t * t, 0f)),
            7 => -MathF.Pow(2f, 10f * (t - 1f)) * MathF.Sin((t - 1.075f) * Mathf.PI * 2f / 0.3f),
            8 => t * t * (2.70158f * t - 1.70158f),
            9 => 1f - Bounce(1f - t),
            _ => TriangleWave(t) * t,
        };

    /// <summary>
    /// Returns the "Out" form of the bounce curve: it rises from 0 to 1 and then bounces back three times, each time lower and
    /// shorter.
    /// </summary>
    static float Bounce(float t)
    {
        var (center, height) =
            t < 1f / 2.75f ? (0f, 0f)
            : t < 2f / 2.75f ? (1.5f, 0.75f)
            : t < 2.5f / 2.75f ? (2.25f, 0.9375f)
            : (2.625f, 0.984375f);
        t -= center / 2.75f;
        return 7.5625f * t * t + height;
    }

    static float TriangleWave(float t) => MathF.Abs((t * 3f + 1f) % 2f - 1f);
}
