namespace NimbraRenderer.RVT;

/// <summary>The geometry that tells which pieces of the ground are seen.</summary>
public static class Math
{
    /// <summary>Spreads the low 16 bits out over the even ones. The number of a cell is that of x, and that of z one bit higher.</summary>
    public static uint MortonCode2(uint x)
    {
        x &= 0xFFFF;
        x = (x | x << 8) & 0x00FF00FF;
        x = (x | x << 4) & 0x0F0F0F0F;
        x = (x | x << 2) & 0x33333333;
        return (x | x << 1) & 0x55555555;
    }

    /// <summary>Gathers the even bits again.</summary>
    public static uint ReverseMortonCode2(uint x)
    {
        x &= 0x55555555;
        x = (x | x >> 1) & 0x33333333;
        x = (x | x >> 2) & 0x0F0F0F0F;
        x = (x | x >> 4) & 0x00FF00FF;
        return (x | x >> 8) & 0x0000FFFF;
    }
}
