namespace Engine;

/// <summary>Generates random numbers for the game. The same seed produces the same numbers on every computer.</summary>
[ScriptApi]
public static class Random
{
    static uint a,
        b,
        c,
        d;

    static Random() => InitState(Environment.TickCount);

    /// <summary>Gets a random number from 0 to 1, both included.</summary>
    public static float value => (Next() >> 8) / (float)0xFFFFFF;

    /// <summary>Restarts the random number generator with a seed.</summary>
    public static void InitState(int seed)
    {
        a = (uint)seed;
        b = a * 1812433253u + 1u;
        c = b * 1812433253u + 1u;
        d = c * 1812433253u + 1u;
    }

    /// <summary>
    /// Returns a random integer from the minimum to below the maximum. Returns the minimum if both are equal. If the maximum is
    /// smaller, the result is from above the maximum to the minimum.
    /// </summary>
    public static int Range(int min, int max) =>
        max == min ? min
        : max > min ? (int)(min + Next() % (uint)((long)max - min))
        : Range(max + 1, min + 1);

    /// <summary>Returns a random number between two limits, both included.</summary>
    public static float Range(float min, float max) => min + (max - min) * value;

    /// <summary>Generates the next number with Marsaglia's 128-bit xorshift algorithm.</summary>
    static uint Next()
    {
        uint t = a ^ (a << 11);
        (a, b, c) = (b, c, d);
        return d = d ^ (d >> 19) ^ t ^ (t >> 8);
    }
}
