using System.Runtime.InteropServices;

namespace Engine;

/// <summary>A colour over time, given by keys between which it runs evenly. Before the first and after the last key it stays.</summary>
[ScriptApi]
[Stored]
public sealed class Gradient
{
    [Stored("keys")]
    GradientKey[] sorted = [];

    /// <summary>White all along.</summary>
    public Gradient() { }

    public Gradient(params GradientKey[] keys) => this.keys = keys;

    /// <summary>The keys in the order of their times.</summary>
    public GradientKey[] keys
    {
        get => [.. sorted];
        set => sorted = [.. value.OrderBy(key => key.time)];
    }

    public Color Evaluate(float time)
    {
        if (sorted.Length == 0)
            return Color.white;
        int right = 0;
        while (right < sorted.Length && sorted[right].time <= time)
            right++;
        if (right == 0 || right == sorted.Length)
            return sorted[Math.Max(right - 1, 0)].color;
        var (a, b) = (sorted[right - 1], sorted[right]);
        return Color.Lerp(a.color, b.color, (time - a.time) / (b.time - a.time));
    }
}

/// <summary>A point of a <see cref="Gradient"/>; in files a list of the time and the colour's four parts.</summary>
[ScriptApi]
[StructLayout(LayoutKind.Sequential)]
public record struct GradientKey(float time, Color color)
{
    public float time = time;
    public Color color = color;
}
