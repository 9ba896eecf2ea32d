using System.Runtime.InteropServices;

namespace Engine;

/// <summary>Two numbers between which others are drawn by lot; both ends count. In files it is a list of the two.</summary>
[ScriptApi]
[StructLayout(LayoutKind.Sequential)]
public record struct FloatRange(float min, float max)
{
    public float min = min;
    public float max = max;

    /// <summary>Always the same number.</summary>
    public FloatRange(float value)
        : this(value, value) { }

    public static implicit operator FloatRange(float value) => new(value, value);

    /// <summary>The number at a share of the way from one end to the other.</summary>
    public readonly float At(float share) => min + (max - min) * share;
}
