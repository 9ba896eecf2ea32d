namespace Engine.Tweens;

/// <summary>
/// How a movement gets from start to end. "In" begins slowly, "Out" ends slowly, "InOut" does both. The elastic and back kinds go
/// beyond the ends on the way.
/// </summary>
[ScriptApi]
public enum Ease
{
    /// <summary>As <see cref="OutQuad"/>.</summary>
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

    /// <summary>There, back and there again.</summary>
    Flash,
    InFlash,
    OutFlash,
    InOutFlash,
}

public static class EaseExtensions
{
    /// <summary>How much of the way is done after a share of the time: 0 at 0 and 1 at 1, but not always between them on the way.</summary>
    public static float Evaluate(this Ease ease, float time)
    {
        if (time is 0f or 1f || ease == Ease.Linear)
            return time;
        if (ease is <= Ease.Unset or > Ease.InOutFlash)
            ease = Ease.OutQuad;
        if (ease == Ease.Flash)
            return Swing(time);
        int code = ease - Ease.InSine - (ease > Ease.Flash ? 1 : 0);
        int shape = code / 3;
        return (code % 3) switch
        {
            0 => Begin(shape, time),
            1 => 1f - Begin(shape, 1f - time),
            _ => time < 0.5f ? Begin(shape, time * 2f) * 0.5f : 1f - Begin(shape, 2f - time * 2f) * 0.5f,
        };
    }

    /// <summary>The "In" form of each shape, of which the others are made.</summary>
    static float Begin(int shape, float t) =>
        shape switch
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
            _ => Swing(t) * t,
        };

    /// <summary>Four arcs, lower and shorter each time; of the first only the way down is seen.</summary>
    static float Bounce(float t)
    {
        var (middle, height) =
            t < 1f / 2.75f ? (0f, 0f)
            : t < 2f / 2.75f ? (1.5f, 0.75f)
            : t < 2.5f / 2.75f ? (2.25f, 0.9375f)
            : (2.625f, 0.984375f);
        t -= middle / 2.75f;
        return 7.5625f * t * t + height;
    }

    static float Swing(float t) => MathF.Abs((t * 3f + 1f) % 2f - 1f);
}
