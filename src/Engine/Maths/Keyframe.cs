using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// A point of an <see cref="AnimationCurve"/>: the slopes with which the curve comes in and goes out, and how far towards
/// the neighbouring keys they reach. A slope that is infinite holds the value up to the next key.
/// </summary>
[ScriptApi]
[StructLayout(LayoutKind.Sequential)]
public record struct Keyframe(
    float time,
    float value,
    float inTangent = 0f,
    float outTangent = 0f,
    float inWeight = Keyframe.Even,
    float outWeight = Keyframe.Even
)
{
    /// <summary>The weight with which time runs evenly between two keys.</summary>
    internal const float Even = 1f / 3f;

    /// <summary>To be filled in.</summary>
    public Keyframe()
        : this(0f, 0f) { }

    public float time = time;
    public float value = value;
    public float inTangent = inTangent;
    public float outTangent = outTangent;
    public float inWeight = inWeight;
    public float outWeight = outWeight;
}
