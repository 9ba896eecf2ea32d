using Engine;

namespace Tables;

/// <summary>
/// Creates sequences of sample positions in the unit square, with x in the red channel and y in the green channel. Each row is
/// a Sobol sequence with a different Owen scrambling, so that the first samples of each row are evenly distributed and the rows
/// are uncorrelated.
/// </summary>
static class Scrambled
{
    const int Places = 64;
    const int Rows = 64;

    public static Texture2D Make()
    {
        var texture = new Texture2D(Places, Rows, GraphicsFormat.R16G16_UNorm)
        {
            filterMode = FilterMode.Point,
            wrapMode = TextureWrapMode.Repeat,
        };
        var pixels = new Color[Places * Rows];
        for (int i = 0; i < pixels.Length; i++)
        {
            uint row = (uint)(i / Places);
            uint place = (uint)(i % Places);
            pixels[i] = new(Part(Scramble(Mirror(place), row * 2)), Part(Scramble(Second(place), row * 2 + 1)), 0f);
        }
        texture.SetPixels(pixels);
        return texture;
    }

    /// <summary>Returns the number with its bits in reverse order.</summary>
    public static uint Mirror(uint number)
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
    static uint Second(uint number)
    {
        uint result = 0;
        for (uint column = 1u << 31; number != 0; number >>= 1, column ^= column >> 1)
            result ^= (number & 1) * column;
        return result;
    }

    /// <summary>Applies Owen scrambling: whether a bit is inverted depends on the seed and all higher bits.</summary>
    static uint Scramble(uint place, uint seed)
    {
        uint result = 0;
        uint before = Hash(seed + 1);
        for (int i = 31; i >= 0; i--)
        {
            uint digit = place >> i & 1;
            result |= (digit ^ before & 1) << i;
            before = Hash(before * 2 + digit);
        }
        return result;
    }

    static uint Hash(uint number)
    {
        number = (number ^ number >> 16) * 0x7feb352d;
        number = (number ^ number >> 15) * 0x846ca68b;
        return number ^ number >> 16;
    }

    static float Part(uint place) => (place >> 16) / 65535f;
}
