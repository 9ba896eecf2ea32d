using System.Runtime.InteropServices;

namespace Engine.Rendering;

/// <summary>
/// Generates mip levels on the CPU for textures with four bytes per texel. Unlike generation on the GPU, this can run in the
/// background.
/// </summary>
static class CpuMipGenerator
{
    /// <summary>The linear value of each sRGB channel value, scaled so that the sum of four values fits into 16 bits.</summary>
    static readonly ushort[] linearValues = new ushort[256];

    /// <summary>The sRGB channel value for a sum of four linear values.</summary>
    static readonly byte[] encodedValues = new byte[ushort.MaxValue + 1];

    static CpuMipGenerator()
    {
        for (int i = 0, start = 0; i < linearValues.Length; i++)
        {
            linearValues[i] = (ushort)MathF.Round(ToLinear(i) * (ushort.MaxValue / 4));
            int end = i == byte.MaxValue ? encodedValues.Length : (int)(ToLinear(i + 0.5f) * encodedValues.Length);
            encodedValues.AsSpan(start..end).Fill((byte)i);
            start = end;
        }
    }

    /// <param name="levels">The memory for all levels. The first one must already contain the texels.</param>
    /// <param name="isEncoded">Whether the colors are sRGB-encoded. They are then mixed in linear color space.</param>
    public static void Generate(Span<byte> levels, int width, int height, bool isEncoded)
    {
        var source = MemoryMarshal.Cast<byte, uint>(levels);
        while (width > 1 || height > 1)
        {
            var (w, h) = (Math.Max(width / 2, 1), Math.Max(height / 2, 1));
            var target = source[(width * height)..];
            // If a side is only one texel long, use this texel twice.
            int nextColumn = width > 1 ? 1 : 0;
            for (int y = 0; y < h; y++)
            {
                var upper = source.Slice(2 * y * width, width);
                var lower = height > 1 ? source.Slice((2 * y + 1) * width, width) : upper;
                var row = target.Slice(y * w, w);
                for (int x = 0, column = 0; x < row.Length; x++, column += 2)
                {
                    row[x] = isEncoded
                        ? AverageLinear(upper[column], upper[column + nextColumn], lower[column], lower[column + nextColumn])
                        : Average(upper[column], upper[column + nextColumn], lower[column], lower[column + nextColumn]);
                }
            }
            source = target;
            (width, height) = (w, h);
        }
    }

    /// <summary>Returns the mean of four texels for each byte. Two bytes are processed at a time.</summary>
    static uint Average(uint a, uint b, uint c, uint d)
    {
        const uint byteMask = 0x00FF00FF;
        const uint rounding = 0x00020002;
        uint even = (a & byteMask) + (b & byteMask) + (c & byteMask) + (d & byteMask) + rounding;
        uint odd = (a >> 8 & byteMask) + (b >> 8 & byteMask) + (c >> 8 & byteMask) + (d >> 8 & byteMask) + rounding;
        return even >> 2 & byteMask | (odd >> 2 & byteMask) << 8;
    }

    static uint AverageLinear(uint a, uint b, uint c, uint d)
    {
        uint alpha = ((a >> 24) + (b >> 24) + (c >> 24) + (d >> 24) + 2) >> 2;
        return AverageChannel(a, b, c, d)
            | (uint)AverageChannel(a >> 8, b >> 8, c >> 8, d >> 8) << 8
            | (uint)AverageChannel(a >> 16, b >> 16, c >> 16, d >> 16) << 16
            | alpha << 24;
    }

    static byte AverageChannel(uint a, uint b, uint c, uint d) =>
        encodedValues[linearValues[(byte)a] + linearValues[(byte)b] + linearValues[(byte)c] + linearValues[(byte)d]];

    static float ToLinear(float channel) => Mathf.GammaToLinear(channel / byte.MaxValue);
}
