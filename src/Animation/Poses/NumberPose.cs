namespace Engine.Animation;

/// <summary>What a <see cref="Pose"/> says about a number of a component's member, or about an object that it refers to.</summary>
struct NumberPose
{
    public float Sum;
    public float Share;

    /// <summary>References cannot be blended: the one with the most weight counts.</summary>
    public Object? Object;
    float objectShare;
    bool isAngle;

    public void Add(in BoundValue bound, float time, float share)
    {
        AnimatedValue value = bound.Value;
        if (value.references.Length == 0)
        {
            isAngle = bound.IsAngle;
            Sum += Near(value.curve.Evaluate(time)) * share;
        }
        else if (share > objectShare)
            (Object, objectShare) = (value.ReferenceAt(time), share);
        Share += share;
    }

    public void Add(in NumberPose other, float share)
    {
        isAngle |= other.isAngle;
        Sum += SumOf(other) * share;
        Share += other.Share * share;
        if (other.objectShare * share > objectShare)
            (Object, objectShare) = (other.Object, other.objectShare * share);
    }

    public void Lay(in NumberPose over, float weight)
    {
        float below = 1f - over.Share * weight;
        isAngle |= over.isAngle;
        Sum = Sum * below + SumOf(over) * weight;
        Share = Share * below + over.Share * weight;
        if (over.objectShare * weight > objectShare * below)
            (Object, objectShare) = (over.Object, over.objectShare * weight);
    }

    public void Add(in NumberPose from, in NumberPose to, float weight, float rest)
    {
        if (to.Share == 0f)
            return;
        isAngle |= to.isAngle;
        Sum = Full(rest) + (to.Sum - from.Sum) * weight;
        Share = 1f;
    }

    /// <summary>The number, with what it is otherwise where the pose leaves room for that.</summary>
    public readonly float Full(float rest) => Share < 1f ? Sum + Near(rest) * (1f - Share) : Sum;

    readonly float SumOf(in NumberPose other) =>
        isAngle && other.Share > 0f ? Near(other.Sum / other.Share) * other.Share : other.Sum;

    /// <summary>A number that is to be blended with this one: angles go the short way.</summary>
    readonly float Near(float number) =>
        isAngle && Share > 0f ? number + 360f * MathF.Round((Sum / Share - number) / 360f) : number;
}
