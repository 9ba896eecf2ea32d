/*
 * Applies the progress of a tween to a transform or, through callbacks, to a number. ReadStart
 * stores where the movement begins, and Apply calculates from that, so it needs ReadStart to have
 * run. LevelRotation and PointPath do the calculation for Euler angles and paths, while the other
 * classes interpolate themselves.
 */
namespace Engine.Tweens;

sealed class PositionTween(Transform transform, Vector3 end, bool isLocal, in TweenSettings settings) : Tween(transform, settings)
{
    Vector3 start;

    /// <summary>
    /// Read in the same space in which Apply writes, because end is given in that space too.
    /// </summary>
    protected override void ReadStart() => start = isLocal ? transform.localPosition : transform.position;

    protected override void Apply(float progress)
    {
        Vector3 position = progress == 1f ? end : start + (end - start) * progress;
        if (isLocal)
            transform.localPosition = position;
        else
            transform.position = position;
    }
}

sealed class RotationTween(Transform transform, Vector3 end, bool isLocal, in TweenSettings settings) : Tween(transform, settings)
{
    LevelRotation rotation;

    protected override void ReadStart() => rotation = new(isLocal ? transform.localRotation : transform.rotation, end);

    protected override void Apply(float progress)
    {
        if (isLocal)
            transform.localRotation = rotation.Evaluate(progress);
        else
            transform.rotation = rotation.Evaluate(progress);
    }
}

sealed class LookAtTween(Transform transform, Vector3 point, AxisConstraint axis, Vector3 up, in TweenSettings settings)
    : Tween(transform, settings)
{
    Quaternion start;
    /// <summary>
    /// The turn in world space that leads from start to the final view, hence multiplied from the
    /// left in Apply.
    /// </summary>
    Quaternion rotation;

    protected override void ReadStart()
    {
        start = transform.rotation;
        Vector3 direction = point - transform.position;
        // Dropping one component keeps the direction in the plane perpendicular to that world
        // axis, so with Y a higher or lower point causes no tilt towards it.
        direction = axis switch
        {
            AxisConstraint.X => direction with { x = 0f },
            AxisConstraint.Y => direction with { y = 0f },
            AxisConstraint.Z => direction with { z = 0f },
            _ => direction,
        };
        // If the object is already at the point, it does not rotate.
        rotation =
            direction == Vector3.zero ? Quaternion.identity : Quaternion.LookRotation(direction, up) * Quaternion.Inverse(start);
        // Negating all four components keeps the rotation but makes w positive, which limits the
        // angle in Apply to 180 degrees.
        if (rotation.w < 0f)
            rotation = new(-rotation.x, -rotation.y, -rotation.z, -rotation.w);
    }

    protected override void Apply(float progress)
    {
        var axis = new Vector3(rotation.x, rotation.y, rotation.z);
        float angle = 2f * MathF.Atan2(axis.magnitude, rotation.w) * Mathf.Rad2Deg;
        transform.rotation = progress == 1f ? rotation * start : Quaternion.AngleAxis(angle * progress, axis) * start;
    }
}

sealed class PathTween(Transform transform, Vector3[] points, PathKind kind, Action<int>? reached, in TweenSettings settings)
    : Tween(transform, settings)
{
    /// <summary>
    /// Copied so that later changes to the caller's array affect neither the path nor the number of
    /// reported points.
    /// </summary>
    readonly Vector3[] points = [.. points];
    PointPath path = null!;
    int nextPoint;

    protected override void ReadStart() => path = new([transform.position, .. points], kind);

    protected override void ResetProgress() => nextPoint = 0;

    protected override void Apply(float progress)
    {
        // The path begins with the start position, which GetPosition does not count, so
        // passedPoints matches the indices of points. A path without length reports 0, and only
        // the case for a progress of 1 makes its points count as passed.
        transform.position = path.GetPosition(progress, out int passedPoints);
        if (progress == 1f)
            passedPoints = points.Length;
        // A listener may stop the tween.
        while (nextPoint < passedPoints && isAlive)
            Events.Listeners.Call(reached, nextPoint++);
    }
}

sealed class ValueTween(Object owner, Func<float> get, Action<float> set, float end, in TweenSettings settings)
    : Tween(owner, settings)
{
    float start;

    protected override void ReadStart() => start = get();

    /// <summary>
    /// From 2 to 10, a progress of 0.25 sets 4. At 1, the setter receives exactly end, without
    /// rounding.
    /// </summary>
    protected override void Apply(float progress) => set(progress == 1f ? end : start + (end - start) * progress);
}
