using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// A range from which random numbers are chosen. Both limits are included. In files, the range is a list of the two limits.
/// </summary>
[ScriptApi]
[StructLayout(LayoutKind.Sequential)]
public record struct FloatRange(float min, float max)
{
    public float min = min;
    public float max = max;

    /// <summary>Creates a range with a single value.</summary>
    public FloatRange(float value)
        : this(value, value) { }

    public static implicit operator FloatRange(float value) => new(value, value);

    /// <summary>Returns the interpolated value: the minimum at 0 and the maximum at 1.</summary>
    public readonly float At(float fraction) => min + (max - min) * fraction;
}
