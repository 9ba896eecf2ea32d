using Engine;

namespace Tables;

/// <summary>
/// Creates sequences of sample positions in the unit square, with x in the red channel and y in the green channel. Each row is
/// a Sobol sequence with a different Owen scrambling, so that the first samples of each row are evenly distributed and the rows
/// are uncorrelated.
/// </summary>
static class SobolSequences
{
    const int SamplesPerRow = 64;
    const int RowCount = 64;

    public static Texture2D CreateTexture()
    {
        var texture = new Texture2D(SamplesPerRow, RowCount, GraphicsFormat.R16G16_UNorm)
        {
            filterMode = FilterMode.Point,
            wrapMode = TextureWrapMode.Repeat,
        };
        var pixels = new Color[SamplesPerRow * RowCount];
        for (int i = 0; i < pixels.Length; i++)
        {
            uint row = (uint)(i / SamplesPerRow);
            uint index = (uint)(i % SamplesPerRow);
            pixels[i] = new(
                ToFraction(Scramble(ReverseBits(index), row * 2)),
                ToFraction(Scramble(GetSecondCoordinate(index), row * 2 + 1)),
                0f
            );
        }
        texture.SetPixels(pixels);
        return texture;
    }

    /// <summary>Returns the number with its bits in reverse order.</summary>
    public static uint ReverseBits(uint number)
    {
        uint result = 0;
        for (int i = 0; i < 32; i++)
            result |= (number >> i & 1) << 31 - i;
        return result;
    }

    /// <summary>
    /// Returns the second coordinate of the Sobol sequence. Each bit of the number toggles the bits of a column of Pascal's
    /// triangle.
    /// </summary>
    static uint GetSecondCoordinate(uint number)
    {
        uint result = 0;
        for (uint column = 1u << 31; number != 0; number >>= 1, column ^= column >> 1)
            result ^= (number & 1) * column;
        return result;
    }

    /// <summary>Applies Owen scrambling: whether a bit is inverted depends on the seed and all higher bits.</summary>
    static uint Scramble(uint value, uint seed)
    {
        uint result = 0;
        uint previousHash = Hash(seed + 1);
        for (int i = 31; i >= 0; i--)
        {
            uint digit = value >> i & 1;
            result |= (digit ^ previousHash & 1) << i;
            previousHash = Hash(previousHash * 2 + digit);
        }
        return result;
    }

    static uint Hash(uint number)
    {
        number = (number ^ number >> 16) * 0x7feb352d;
        number = (number ^ number >> 15) * 0x846ca68b;
        return number ^ number >> 16;
    }

    static float ToFraction(uint value) => (value >> 16) / 65535f;
}
