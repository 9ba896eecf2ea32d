namespace Engine;

/// <summary>Random numbers for the game. The same seed gives the same numbers on every machine.</summary>
[ScriptApi]
public static class Random
{
    static uint a,
        b,
        c,
        d;

    static Random() => InitState(Environment.TickCount);

    /// <summary>A number from 0 to 1, both included.</summary>
    public static float value => (Next() >> 8) / (float)0xFFFFFF;

    /// <summary>Begins the row of numbers that belongs to a seed.</summary>
    public static void InitState(int seed)
    {
        a = (uint)seed;
        b = a * 1812433253u + 1u;
        c = b * 1812433253u + 1u;
        d = c * 1812433253u + 1u;
    }

    /// <summary>A whole number from the lower limit up to, not including, the upper one; the lower one when they are equal.</summary>
    public static int Range(int min, int max) =>
        max == min ? min
        : max > min ? (int)(min + Next() % (uint)((long)max - min))
        : Range(max + 1, min + 1);

    /// <summary>A number between two limits, both included.</summary>
    public static float Range(float min, float max) => min + (max - min) * value;

    /// <summary>Marsaglia's xorshift with 128 bits.</summary>
    static uint Next()
    {
        uint t = a ^ (a << 11);
        (a, b, c) = (b, c, d);
        return d = d ^ (d >> 19) ^ t ^ (t >> 8);
    }
}
