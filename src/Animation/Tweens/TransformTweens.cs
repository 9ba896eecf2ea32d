namespace Engine.Tweens;

/// <summary>
/// Starts tweens that move and rotate objects. Durations are in seconds of game time or, if <c>unscaled</c> is true, of unscaled
/// time. A path starts at the current position of the object, and <c>reached</c> is called with the index of each point.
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

    /// <summary>
    /// Rotates an object to Euler angles in degrees. Each angle takes the shortest path, so that an upright object stays upright.
    /// </summary>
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

    /// <summary>
    /// Rotates an object so that it looks at a point. If an axis is given, the distance to the point along that world axis is
    /// ignored: with Y, an upright object stays upright.
    /// </summary>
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

    /// <summary>Animates a number. The tween belongs to an object and ends when the object is destroyed.</summary>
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

    /// <summary>Stops all tweens of an object at their current values without calling their callbacks.</summary>
    public static void KillTweens(this Object target)
    {
        while (TweenUpdater.GetFirst(target) is { } tween)
            tween.Kill();
    }

    public static void PauseTweens(this Object target)
    {
        for (Tween? tween = TweenUpdater.GetFirst(target); tween is not null; tween = tween.Next)
            tween.Pause();
    }

    /// <summary>Continues all tweens of an object after a pause.</summary>
    public static void PlayTweens(this Object target)
    {
        for (Tween? tween = TweenUpdater.GetFirst(target); tween is not null; tween = tween.Next)
            tween.Play();
    }
}

/// <summary>The world axis along which <see cref="TransformTweens.TweenLookAt"/> ignores the distance to the point.</summary>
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
