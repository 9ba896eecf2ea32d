namespace Engine.Animation;

/// <summary>What a <see cref="Pose"/> says about a number of a component's member, or about an object that it refers to.</summary>
struct NumberPose
{
    public float Sum;
    public float Share;

    /// <summary>References cannot be blended: the one with the most weight counts.</summary>
    Object? reference;
    float objectShare;
    NumberKind kind;

    public void Add(in BoundValue bound, float time, float share)
    {
        AnimatedValue value = bound.Value;
        kind = bound.Kind;
        Mix(value.references.Length == 0 ? value.curve.Evaluate(time) : 0f, share);
        if (value.references.Length > 0 && share > objectShare)
            (reference, objectShare) = (value.ReferenceAt(time), share);
    }

    public void Add(in NumberPose other, float share)
    {
        Mix(other, share);
        if (other.objectShare * share > objectShare)
            (reference, objectShare) = (other.reference, other.objectShare * share);
    }

    public void Lay(in NumberPose over, float weight)
    {
        float below = 1f - over.Share * weight;
        Sum *= below;
        Share *= below;
        Mix(over, weight);
        if (over.objectShare * weight > objectShare * below)
            (reference, objectShare) = (over.reference, over.objectShare * weight);
    }

    public void Add(in NumberPose from, in NumberPose to, float weight, float rest)
    {
        if (to.Share == 0f)
            return;
        kind = to.kind;
        Sum = Full(rest) + (to.Sum - from.Sum) * weight;
        Share = 1f;
    }

    /// <summary>The number, with what it is otherwise where the pose leaves room for that.</summary>
    public readonly float Full(float rest)
    {
        NumberPose full = this;
        if (Share < 1f)
            full.Mix(rest, 1f - Share);
        return full.Sum;
    }

    public readonly Object? Full(Object? rest) => objectShare > 1f - Share ? reference : rest;

    void Mix(in NumberPose other, float share)
    {
        if (other.Share == 0f)
            return;
        kind = other.kind;
        Mix(other.Sum / other.Share, other.Share * share);
    }

    void Mix(float number, float share)
    {
        float present = Share > 0f ? Sum / Share : number;
        if (kind == NumberKind.Angle)
            number += 360f * MathF.Round((present - number) / 360f);
        else if (kind == NumberKind.Stepped && share > Share)
            Sum = number * Share;
        else if (kind == NumberKind.Stepped)
            number = present;
        Sum += number * share;
        Share += share;
    }
}

/// <summary>How a number goes over into another one.</summary>
enum NumberKind : byte
{
    Plain,

    /// <summary>The short way round.</summary>
    Angle,

    /// <summary>At once, half-way: what lies between two layers or modes is another one.</summary>
    Stepped,
}
