namespace Engine.Animation;

/// <summary>
/// The value of an animated number or reference in a <see cref="Pose"/>: a weighted sum and the sum of the weights.
/// </summary>
struct NumberPose
{
    public float Sum;
    public float Share;

    /// <summary>References cannot be blended. The one with the highest weight is used.</summary>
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

    /// <summary>Returns the value, blended with the initial value if the sum of the weights is below 1.</summary>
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

/// <summary>Specifies how two numbers are blended.</summary>
enum NumberKind : byte
{
    Plain,

    /// <summary>An angle in degrees, which is blended along the shortest path.</summary>
    Angle,

    /// <summary>
    /// A number without values in between, such as a layer or an enum. The value with the higher weight is used.
    /// </summary>
    Stepped,
}
