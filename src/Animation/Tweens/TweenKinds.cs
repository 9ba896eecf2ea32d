/*
 * Supplies the concrete tweens that write a position, rotation, path position or number to an
 * object. The base class calls ReadStart once, in the first frame of movement, and then Apply in
 * each frame with the eased share. A restart therefore reuses the stored start. Apply computes
 * each value from start and end, not from the previous frame, so errors do not add up.
 */
namespace Engine.Tweens;

sealed class PositionTween(Transform moved, Vector3 end, bool isLocal, in TweenSettings settings) : Tween(moved, settings)
{
    Vector3 start;

    protected override void ReadStart() => start = isLocal ? moved.localPosition : moved.position;

    protected override void Apply(float share)
    {
        // The end is used as given because the sum can round: from 100000000 to 1 it would yield
        // 0.
        Vector3 place = share == 1f ? end : start + (end - start) * share;
        if (isLocal)
            moved.localPosition = place;
        else
            moved.position = place;
    }
}

sealed class RotationTween(Transform moved, Vector3 end, bool isLocal, in TweenSettings settings) : Tween(moved, settings)
{
    LevelTurn turn;

    protected override void ReadStart() => turn = new(isLocal ? moved.localRotation : moved.rotation, end);

    protected override void Apply(float share)
    {
        if (isLocal)
            moved.localRotation = turn.At(share);
        else
            moved.rotation = turn.At(share);
    }
}

sealed class LookAtTween(Transform moved, Vector3 point, AxisConstraint axis, Vector3 up, in TweenSettings settings)
    : Tween(moved, settings)
{
    Quaternion start;
    Quaternion way;

    protected override void ReadStart()
    {
        start = moved.rotation;
        Vector3 direction = point - moved.position;
        direction = axis switch
        {
            AxisConstraint.X => direction with { x = 0f },
            AxisConstraint.Y => direction with { y = 0f },
            AxisConstraint.Z => direction with { z = 0f },
            _ => direction,
        };
        // If the object is already at the point, it does not rotate.
        way =
            direction == Vector3.zero ? Quaternion.identity : Quaternion.LookRotation(direction, up) * Quaternion.Inverse(start);
        // A quaternion and its negation are the same rotation. A positive w selects the shorter
        // way: w = -0.5 means 240 degrees, 0.5 means 120.
        if (way.w < 0f)
            way = new(-way.x, -way.y, -way.z, -way.w);
    }

    protected override void Apply(float share)
    {
        var axis = new Vector3(way.x, way.y, way.z);
        float angle = 2f * MathF.Atan2(axis.magnitude, way.w) * Mathf.Rad2Deg;
        moved.rotation = share == 1f ? way * start : Quaternion.AngleAxis(angle * share, axis) * start;
    }
}

sealed class PathTween(Transform moved, Vector3[] points, PathKind kind, Action<int>? reached, in TweenSettings settings)
    : Tween(moved, settings)
{
    /// <summary>
    /// Copied so that later changes to the caller's array have no effect.
    /// </summary>
    readonly Vector3[] points = [.. points];
    PointPath path = null!;
    int next;

    protected override void ReadStart() => path = new([moved.position, .. points], kind);

    protected override void Rewind() => next = 0;

    protected override void Apply(float share)
    {
        moved.position = path.At(share, out int passed);
        // Reports all remaining points at the end: with three points and next = 1, the listener
        // gets 1 and 2.
        if (share == 1f)
            passed = points.Length;
        // A listener may stop the tween.
        while (next < passed && isAlive)
            Events.Listeners.Call(reached, next++);
    }
}

sealed class ValueTween(Object owner, Func<float> get, Action<float> set, float end, in TweenSettings settings)
    : Tween(owner, settings)
{
    float start;

    /// <summary>
    /// The getter runs only here, so later outside changes to the number are overwritten.
    /// </summary>
    protected override void ReadStart() => start = get();

    protected override void Apply(float share) => set(share == 1f ? end : start + (end - start) * share);
}
