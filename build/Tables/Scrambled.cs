using Engine;

namespace Tables;

/// <summary>
/// Rows of places in a square, red to the right and green upwards. In each row any first few fill the square evenly, and the rows
/// have nothing in common: each digit of a place turns those that follow it by chance.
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

    /// <summary>The digits of a number in the order from last to first.</summary>
    public static uint Mirror(uint number)
    {
        uint result = 0;
        for (int i = 0; i < 32; i++)
            result |= (number >> i & 1) << 31 - i;
        return result;
    }

    /// <summary>The other coordinate of the places: each digit of the number turns the column of Pascal's triangle that it stands for.</summary>
    static uint Second(uint number)
    {
        uint result = 0;
        for (uint column = 1u << 31; number != 0; number >>= 1, column ^= column >> 1)
            result ^= (number & 1) * column;
        return result;
    }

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
