using System.Runtime.InteropServices;

namespace Engine.Rendering;

/// <summary>
/// Generates mip levels on the CPU for textures with four bytes per texel. Unlike generation on the GPU, this can run in the
/// background.
/// </summary>
static class SmallerLevels
{
    /// <summary>The linear value of each sRGB channel value, scaled so that the sum of four values fits into 16 bits.</summary>
    static readonly ushort[] light = new ushort[256];

    /// <summary>The sRGB channel value for a sum of four linear values.</summary>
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

    /// <param name="levels">The memory for all levels. The first one must already contain the texels.</param>
    /// <param name="isEncoded">Whether the colors are sRGB-encoded. They are then mixed in linear color space.</param>
    public static void Make(Span<byte> levels, int width, int height, bool isEncoded)
    {
        var source = MemoryMarshal.Cast<byte, uint>(levels);
        while (width > 1 || height > 1)
        {
            var (w, h) = (Math.Max(width / 2, 1), Math.Max(height / 2, 1));
            var target = source[(width * height)..];
            // If a side is only one texel long, use this texel twice.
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

    /// <summary>Returns the mean of each byte. Two bytes are processed at a time.</summary>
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
