namespace Engine.Animation;

/// <summary>What a <see cref="Pose"/> says about a number of a component's member, or about an object that it refers to.</summary>
struct NumberPose
{
    public float Sum;
    public float Share;

    /// <summary>References cannot be blended: the one with the most weight counts.</summary>
    public Object? Object;
    float objectShare;

    public void Add(AnimatedValue value, float time, float share)
    {
        Share += share;
        if (value.references.Length == 0)
            Sum += value.curve.Evaluate(time) * share;
        else if (share > objectShare)
            (Object, objectShare) = (value.ReferenceAt(time), share);
    }

    public void Add(in NumberPose other, float share)
    {
        Sum += other.Sum * share;
        Share += other.Share * share;
        if (other.objectShare * share > objectShare)
            (Object, objectShare) = (other.Object, other.objectShare * share);
    }

    public void Lay(in NumberPose over, float weight)
    {
        float below = 1f - over.Share * weight;
        Sum = Sum * below + over.Sum * weight;
        Share = Share * below + over.Share * weight;
        if (over.objectShare * weight > objectShare * below)
            (Object, objectShare) = (over.Object, over.objectShare * weight);
    }

    public void Add(in NumberPose from, in NumberPose to, float weight, float rest)
    {
        if (to.Share == 0f)
            return;
        Sum += rest * (1f - Share) + (to.Sum - from.Sum) * weight;
        Share = 1f;
    }
}
