using System.Runtime.InteropServices;

namespace Engine.Rendering;

/// <summary>
/// Makes the smaller levels of a picture of four bytes a texel. The device can do that as well, but not while the main thread does
/// something else.
/// </summary>
static class SmallerLevels
{
    /// <summary>The light that an encoded channel stands for. That of four texels together still has 16 bits.</summary>
    static readonly ushort[] light = new ushort[256];

    /// <summary>The encoded channel for the light of four texels.</summary>
    static readonly byte[] encoded = new byte[ushort.MaxValue + 1];

    static SmallerLevels()
    {
        for (int i = 0, from = 0; i < light.Length; i++)
        {
            light[i] = (ushort)MathF.Round(Light(i) * (ushort.MaxValue / 4));
            int to = i == byte.MaxValue ? encoded.Length : (int)(Light(i + 0.5f) * encoded.Length);
            encoded.AsSpan(from..to).Fill((byte)i);
            from = to;
        }
    }

    /// <param name="levels">All levels, of which the first is there.</param>
    /// <param name="isEncoded">The colours are made for the eye, while it is light that has to be mixed.</param>
    public static void Make(Span<byte> levels, int width, int height, bool isEncoded)
    {
        var source = MemoryMarshal.Cast<byte, uint>(levels);
        while (width > 1 || height > 1)
        {
            var (w, h) = (Math.Max(width / 2, 1), Math.Max(height / 2, 1));
            var target = source[(width * height)..];
            // Of a side that is one texel long, that texel counts twice.
            int right = width > 1 ? 1 : 0;
            for (int y = 0; y < h; y++)
            {
                var upper = source.Slice(2 * y * width, width);
                var lower = height > 1 ? source.Slice((2 * y + 1) * width, width) : upper;
                var row = target.Slice(y * w, w);
                for (int x = 0, at = 0; x < row.Length; x++, at += 2)
                {
                    row[x] = isEncoded
                        ? MixLight(upper[at], upper[at + right], lower[at], lower[at + right])
                        : Mix(upper[at], upper[at + right], lower[at], lower[at + right]);
                }
            }
            source = target;
            (width, height) = (w, h);
        }
    }

    /// <summary>The mean of each byte, two of them at a time.</summary>
    static uint Mix(uint a, uint b, uint c, uint d)
    {
        const uint half = 0x00FF00FF;
        const uint rounding = 0x00020002;
        uint even = (a & half) + (b & half) + (c & half) + (d & half) + rounding;
        uint odd = (a >> 8 & half) + (b >> 8 & half) + (c >> 8 & half) + (d >> 8 & half) + rounding;
        return even >> 2 & half | (odd >> 2 & half) << 8;
    }

    static uint MixLight(uint a, uint b, uint c, uint d)
    {
        uint opacity = ((a >> 24) + (b >> 24) + (c >> 24) + (d >> 24) + 2) >> 2;
        return Channel(a, b, c, d)
            | (uint)Channel(a >> 8, b >> 8, c >> 8, d >> 8) << 8
            | (uint)Channel(a >> 16, b >> 16, c >> 16, d >> 16) << 16
            | opacity << 24;
    }

    static byte Channel(uint a, uint b, uint c, uint d) =>
        encoded[light[(byte)a] + light[(byte)b] + light[(byte)c] + light[(byte)d]];

    static float Light(float channel) => Mathf.GammaToLinear(channel / byte.MaxValue);
}
