namespace Engine.Animation;

/// <summary>
/// The value of an animated number or reference in a <see cref="Pose"/>: a weighted sum and the sum of the weights.
/// </summary>
struct NumberPose
{
    public float Sum;
    public float Weight;

    /// <summary>The reference with the highest weight. It is used alone, because references cannot be blended.</summary>
    Object? reference;
    float referenceWeight;
    NumberBlendMode blendMode;

    public void Add(in ValueBinding binding, float time, float weight)
    {
        AnimatedValue value = binding.Value;
        blendMode = binding.BlendMode;
        AddWeighted(value.references.Length == 0 ? value.curve.Evaluate(time) : 0f, weight);
        if (value.references.Length > 0 && weight > referenceWeight)
            (reference, referenceWeight) = (value.GetReference(time), weight);
    }

    public void Add(in NumberPose other, float weight)
    {
        AddWeighted(other, weight);
        if (other.referenceWeight * weight > referenceWeight)
            (reference, referenceWeight) = (other.reference, other.referenceWeight * weight);
    }

    public void Overlay(in NumberPose other, float weight)
    {
        float remainingWeight = 1f - other.Weight * weight;
        Sum *= remainingWeight;
        Weight *= remainingWeight;
        AddWeighted(other, weight);
        if (other.referenceWeight * weight > referenceWeight * remainingWeight)
            (reference, referenceWeight) = (other.reference, other.referenceWeight * weight);
    }

    public void Add(in NumberPose from, in NumberPose to, float weight, float initialValue)
    {
        if (to.Weight == 0f)
            return;
        blendMode = to.blendMode;
        Sum = GetValue(initialValue) + (to.Sum - from.Sum) * weight;
        Weight = 1f;
    }

    /// <summary>Returns the value, blended with the initial value if the sum of the weights is below 1.</summary>
    public readonly float GetValue(float initialValue)
    {
        NumberPose result = this;
        if (Weight < 1f)
            result.AddWeighted(initialValue, 1f - Weight);
        return result.Sum;
    }

    public readonly Object? GetValue(Object? initialValue) => referenceWeight > 1f - Weight ? reference : initialValue;

    void AddWeighted(in NumberPose other, float weight)
    {
        if (other.Weight == 0f)
            return;
        blendMode = other.blendMode;
        AddWeighted(other.Sum / other.Weight, other.Weight * weight);
    }

    void AddWeighted(float number, float weight)
    {
        float average = Weight > 0f ? Sum / Weight : number;
        if (blendMode == NumberBlendMode.Angle)
            number += 360f * MathF.Round((average - number) / 360f);
        else if (blendMode == NumberBlendMode.Stepped && weight > Weight)
            Sum = number * Weight;
        else if (blendMode == NumberBlendMode.Stepped)
            number = average;
        Sum += number * weight;
        Weight += weight;
    }
}

/// <summary>Specifies how two numbers are blended.</summary>
enum NumberBlendMode : byte
{
    Linear,

    /// <summary>An angle in degrees, which is blended along the shortest path.</summary>
    Angle,

    /// <summary>A number with discrete values, such as a layer or an enum. The value with the higher weight is used.</summary>
    Stepped,
}
