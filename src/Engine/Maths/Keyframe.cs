using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// A key of an <see cref="AnimationCurve"/>. The tangents are the slopes before and after the key. The weights specify where
/// the control points of the curve are, as fractions of the time to the neighboring keys. With an infinite slope, the curve
/// keeps the value of the earlier key until the next one.
/// </summary>
[ScriptApi]
[StructLayout(LayoutKind.Sequential)]
public record struct Keyframe(
    float time,
    float value,
    float inTangent = 0f,
    float outTangent = 0f,
    float inWeight = Keyframe.DefaultWeight,
    float outWeight = Keyframe.DefaultWeight
)
{
    /// <summary>The weight that makes the time between two keys proportional to the parameter of the Bezier curve.</summary>
    internal const float DefaultWeight = 1f / 3f;

    /// <summary>Creates a key with all values at their defaults.</summary>
    public Keyframe()
        : this(0f, 0f) { }

    public float time = time;
    public float value = value;
    public float inTangent = inTangent;
    public float outTangent = outTangent;
    public float inWeight = inWeight;
    public float outWeight = outWeight;
}
