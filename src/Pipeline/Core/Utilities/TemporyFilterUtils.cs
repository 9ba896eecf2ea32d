using Engine;

namespace NimbraRenderer;

/// <summary>Provides sampling offsets for temporal effects.</summary>
public static class TemporyFilterUtils
{
    const int sampleCount = 64;
    static int sampleIndex;

    /// <summary>Returns an element of the Halton sequence, a low-discrepancy sequence of numbers from 0 to 1.</summary>
    public static float GetHaltonValue(int index, int radix)
    {
        float result = 0f;
        for (float fraction = 1f / radix; index > 0; index /= radix, fraction /= radix)
            result += fraction * (index % radix);
        return result;
    }

    /// <summary>Returns the next offset within a pixel, from 0 to 1 on each axis. All effects share one sequence.</summary>
    public static Vector2 GenerateRandomOffset()
    {
        var offset = new Vector2(GetHaltonValue(sampleIndex, 2), GetHaltonValue(sampleIndex, 3));
        sampleIndex = sampleIndex >= sampleCount ? 0 : sampleIndex + 1;
        return offset;
    }
}

/// <summary>
/// The shader property IDs of the two inputs of a temporal filter: the texture of the current frame and the history texture.
/// </summary>
public static class TemporyFilterConst
{
    public static readonly int TemporyCurr = Shader.PropertyToID("_TemporyCurr");
    public static readonly int TemporyPrev = Shader.PropertyToID("_TemporyPrev");
}
