using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// A color over time that is interpolated linearly between keys. Before the first and after the last key, the gradient has the
/// color of that key.
/// </summary>
[ScriptApi]
[Stored]
public sealed class Gradient
{
    [Stored("keys")]
    GradientKey[] sortedKeys = [];

    /// <summary>Creates a gradient that is always white.</summary>
    public Gradient() { }

    public Gradient(params GradientKey[] keys) => this.keys = keys;

    /// <summary>Gets or sets the keys, sorted by their times.</summary>
    public GradientKey[] keys
    {
        get => [.. sortedKeys];
        set => sortedKeys = [.. value.OrderBy(key => key.time)];
    }

    public Color Evaluate(float time)
    {
        if (sortedKeys.Length == 0)
            return Color.white;
        int right = 0;
        while (right < sortedKeys.Length && sortedKeys[right].time <= time)
            right++;
        if (right == 0 || right == sortedKeys.Length)
            return sortedKeys[Math.Max(right - 1, 0)].color;
        var (a, b) = (sortedKeys[right - 1], sortedKeys[right]);
        return Color.Lerp(a.color, b.color, (time - a.time) / (b.time - a.time));
    }
}

/// <summary>
/// A key of a <see cref="Gradient"/>. In files, the key is a list of the time and the four channels of the color.
/// </summary>
[ScriptApi]
[StructLayout(LayoutKind.Sequential)]
public record struct GradientKey(float time, Color color)
{
    public float time = time;
    public Color color = color;
}
