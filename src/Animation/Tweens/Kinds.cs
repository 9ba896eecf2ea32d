/*
 * Moves a transform or a caller's value along its way for a given share of progress. The classes
 * fill in steps of Tween: ReadStart captures the state at the start, and Apply computes and writes
 * the value for a share from it, so ReadStart must run first. PathTween also reports the points it
 * passes, and Rewind restarts that count.
 */
namespace Engine.Tweens;

sealed class PositionTween(Transform moved, Vector3 end, bool isLocal, in TweenSettings settings) : Tween(moved, settings)
{
    Vector3 start;

    private protected override void ReadStart() => start = isLocal ? moved.localPosition : moved.position;

    private protected override void Apply(float share)
    {
        // Rounding in start + (end - start) could miss the target, so a share of 1 uses end
        // itself. Shares outside 0 to 1 continue on the same line.
        Vector3 place = share == 1f ? end : start + (end - start) * share;
        if (isLocal)
            moved.localPosition = place;
        else
            moved.position = place;
    }
}

sealed class RotationTween(Transform moved, Vector3 end, bool isLocal, in TweenSettings settings) : Tween(moved, settings)
{
    Vector3 way;

    private protected override void ReadStart()
    {
        // Every rotation has two sets of angles: the one that is nearer is meant.
        Vector3 angles = isLocal ? moved.localEulerAngles : moved.eulerAngles;
        Vector3 other = new(180f - angles.x, angles.y + 180f, angles.z + 180f);
        (way, Vector3 otherWay) = (ShortWay(angles), ShortWay(other));
        // A start of (80, 180, 180) with an end of (110, 0, 0) differs by (30, 180, 180), but its
        // other set (100, 360, 360) differs by only (10, 0, 0). The margin keeps the first set
        // when both are about equally near.
        if (otherWay.sqrMagnitude < way.sqrMagnitude - 0.01f)
            way = otherWay;
    }

    private protected override void Apply(float share)
    {
        Quaternion turn = Quaternion.Euler(end - way * (1f - share));
        if (isLocal)
            moved.localRotation = turn;
        else
            moved.rotation = turn;
    }

    Vector3 ShortWay(Vector3 from) =>
        new(Mathf.DeltaAngle(from.x, end.x), Mathf.DeltaAngle(from.y, end.y), Mathf.DeltaAngle(from.z, end.z));
}

sealed class LookAtTween(Transform moved, Vector3 point, AxisConstraint axis, Vector3 up, in TweenSettings settings)
    : Tween(moved, settings)
{
    Quaternion start;
    Quaternion way;

    private protected override void ReadStart()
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
        // Where there is nothing to look at, nothing turns.
        way =
            direction == Vector3.zero ? Quaternion.identity : Quaternion.LookRotation(direction, up) * Quaternion.Inverse(start);
        // A quaternion and its negation are the same rotation, but Apply derives the angle from w:
        // -0.5 would turn 240 degrees, 0.5 turns 120 the other way.
        if (way.w < 0f)
            way = new(-way.x, -way.y, -way.z, -way.w);
    }

    private protected override void Apply(float share)
    {
        var axis = new Vector3(way.x, way.y, way.z);
        float angle = 2f * MathF.Atan2(axis.magnitude, way.w) * Mathf.Rad2Deg;
        moved.rotation = share == 1f ? way * start : Quaternion.AngleAxis(angle * share, axis) * start;
    }
}

sealed class PathTween(Transform moved, Vector3[] points, PathKind kind, Action<int>? reached, in TweenSettings settings)
    : Tween(moved, settings)
{
    PointPath path = null!;
    int next;

    private protected override void ReadStart() => path = new([moved.position, .. points], kind);

    private protected override void Rewind() => next = 0;

    private protected override void Apply(float share)
    {
        // One update can pass several points. Their indices are reported once each and in order,
        // and a share of 1 reports those that remain.
        moved.position = path.At(share, out int passed);
        if (share == 1f)
            passed = points.Length;
        // A listener may end the tween.
        while (next < passed && isAlive)
            Events.Listeners.Call(reached, next++);
    }
}

sealed class ValueTween(Object owner, Func<float> get, Action<float> set, float end, in TweenSettings settings)
    : Tween(owner, settings)
{
    float start;

    private protected override void ReadStart() => start = get();

    private protected override void Apply(float share) => set(share == 1f ? end : start + (end - start) * share);
}
