namespace Engine.Tweens;

/// <summary>
/// Sets transforms moving. Times are in seconds of the game, or with <c>unscaled</c> of the clock. A path leads on from where the
/// transform stands; <c>reached</c> is told the number of each of its points.
/// </summary>
public static class TransformTweens
{
    public static Tween TweenPosition(
        this Transform target,
        Vector3 to,
        float duration,
        Ease ease = Ease.Unset,
        bool unscaled = false,
        Action? completed = null
    ) => new PositionTween(target, to, isLocal: false, new(duration, ease, unscaled, completed)).Begin();

    public static Tween TweenLocalPosition(
        this Transform target,
        Vector3 to,
        float duration,
        Ease ease = Ease.Unset,
        bool unscaled = false,
        Action? completed = null
    ) => new PositionTween(target, to, isLocal: true, new(duration, ease, unscaled, completed)).Begin();

    /// <summary>Turns to Euler angles, each of them the short way round, so that what was upright stays so.</summary>
    public static Tween TweenRotation(
        this Transform target,
        Vector3 to,
        float duration,
        Ease ease = Ease.Unset,
        bool unscaled = false,
        Action? completed = null
    ) => new RotationTween(target, to, isLocal: false, new(duration, ease, unscaled, completed)).Begin();

    /// <inheritdoc cref="TweenRotation"/>
    public static Tween TweenLocalRotation(
        this Transform target,
        Vector3 to,
        float duration,
        Ease ease = Ease.Unset,
        bool unscaled = false,
        Action? completed = null
    ) => new RotationTween(target, to, isLocal: true, new(duration, ease, unscaled, completed)).Begin();

    /// <summary>Turns to look at a point, about one axis alone if one is given.</summary>
    public static Tween TweenLookAt(
        this Transform target,
        Vector3 point,
        float duration,
        AxisConstraint axis,
        Vector3 up,
        Ease ease = Ease.Unset,
        bool unscaled = false,
        Action? completed = null
    ) => new LookAtTween(target, point, axis, up, new(duration, ease, unscaled, completed)).Begin();

    public static Tween TweenPath(
        this Transform target,
        Vector3[] points,
        float duration,
        PathKind kind = PathKind.Linear,
        Ease ease = Ease.Unset,
        bool unscaled = false,
        Action? completed = null,
        Action<int>? reached = null
    ) => new PathTween(target, points, kind, reached, new(duration, ease, unscaled, completed)).Begin();

    /// <summary>Moves any number, in the name of an object with which it ends.</summary>
    public static Tween TweenValue(
        this Object target,
        Func<float> get,
        Action<float> set,
        float to,
        float duration,
        Ease ease = Ease.Unset,
        bool unscaled = false,
        Action? completed = null
    )
    {
        ArgumentNullException.ThrowIfNull(get);
        ArgumentNullException.ThrowIfNull(set);
        return new ValueTween(target, get, set, to, new(duration, ease, unscaled, completed)).Begin();
    }

    /// <summary>Ends all tweens of an object where they are; their callbacks are not called.</summary>
    public static void KillTweens(this Object target)
    {
        while (RunningTweens.Of(target) is { } tween)
            tween.Kill();
    }

    public static void PauseTweens(this Object target)
    {
        for (Tween? tween = RunningTweens.Of(target); tween is not null; tween = tween.Next)
            tween.Pause();
    }

    /// <summary>Lets all tweens of an object go on after a pause.</summary>
    public static void PlayTweens(this Object target)
    {
        for (Tween? tween = RunningTweens.Of(target); tween is not null; tween = tween.Next)
            tween.Play();
    }
}

/// <summary>The axis about which something may turn.</summary>
[ScriptApi]
public enum AxisConstraint
{
    None = 0,
    X = 2,
    Y = 4,
    Z = 8,
}

[ScriptApi]
public enum PathKind
{
    Linear,
    CatmullRom,
}
