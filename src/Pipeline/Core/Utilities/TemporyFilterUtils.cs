using Engine;

namespace NimbraRenderer;

/// <summary>Offsets for effects that gather their picture over several frames.</summary>
public static class TemporyFilterUtils
{
    const int k_SampleCount = 64;
    static int sampleIndex;

    /// <summary>The digits of the index mirrored at the point: numbers from 0 to 1 that fill the gaps evenly.</summary>
    public static float GetHaltonValue(int index, int radix)
    {
        float result = 0f;
        for (float part = 1f / radix; index > 0; index /= radix, part /= radix)
            result += part * (index % radix);
        return result;
    }

    /// <summary>The next offset within a pixel, from 0 to 1. All effects take from one row.</summary>
    public static Vector2 GenerateRandomOffset()
    {
        var offset = new Vector2(GetHaltonValue(sampleIndex, 2), GetHaltonValue(sampleIndex, 3));
        sampleIndex = sampleIndex >= k_SampleCount ? 0 : sampleIndex + 1;
        return offset;
    }
}

/// <summary>The shader properties of the history that such effects read and write.</summary>
public static class TemporyFilterConst
{
    public static readonly int TemporyCurr = Shader.PropertyToID("_TemporyCurr");
    public static readonly int TemporyPrev = Shader.PropertyToID("_TemporyPrev");
}
