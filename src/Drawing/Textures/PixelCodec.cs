/*
 * Turns the bytes of one texel into a color and back, which PixelTexture does texel by texel in
 * SetPixels and GetPixels. For picks the codec from the format's FormatInfo and rejects formats
 * whose texels cannot be addressed one by one as colors. The codec is immutable, so one instance
 * serves a whole loop. Write and Read handle the packed types first and return early; the other
 * types pass through a loop over equally sized channels. The two methods mirror each other, so a
 * change to the layout in one needs the same change in the other.
 */
using System.Runtime.InteropServices;
using Silk.NET.OpenGL;

namespace Engine.Rendering;

/// <summary>
/// Converts between colors and texels, for formats with separate channels and for common packed formats. The values are not
/// converted between color spaces: an sRGB texel contains an encoded color.
/// </summary>
readonly struct PixelCodec
{
    readonly PixelType type;
    readonly int channels;
    /// <summary>
    /// The stored channel is then the alpha of the color, not its red.
    /// </summary>
    readonly bool isAlphaOnly;
    /// <summary>
    /// Integer channels hold the value itself, without scaling between 0 to 1 and the range of the
    /// type.
    /// </summary>
    readonly bool isInteger;

    PixelCodec(FormatInfo info)
    {
        type = info.Type;
        TexelSize = info.BlockBytes;
        isAlphaOnly = info.IsAlphaOnly;
        isInteger = info.Class == FormatClass.Integer;
        channels = info.Channels;
    }

    /// <summary>
    /// The distance in bytes between neighboring texels. A block is a single texel here, because
    /// For rejects compressed formats.
    /// </summary>
    public int TexelSize { get; }

    public static PixelCodec For(GraphicsFormat format)
    {
        var info = FormatInfo.Get(format);
        return info.IsCompressed || !info.IsKnown || info.HasDepth
            ? throw new NotSupportedException($"Single texels with the format {format} cannot be read or written.")
            : new(info);
    }

    /// <summary>
    /// The span may extend past the texel, as only its first TexelSize bytes are written. Channels
    /// that the format lacks are dropped.
    /// </summary>
    public void Write(Span<byte> texel, Color color)
    {
        switch (type)
        {
            // Red takes the top five bits, so pure red becomes 31 << 11 = 63488.
            case PixelType.UnsignedShort565:
                MemoryMarshal.Write(
                    texel,
                    (ushort)(ToUnorm(color.r, 31) << 11 | ToUnorm(color.g, 63) << 5 | ToUnorm(color.b, 31))
                );
                return;
            // Red is in the lowest bits here. Alpha has only four levels: 0.5 is stored as 2 and
            // read back as 2/3.
            case PixelType.UnsignedInt2101010Rev:
                MemoryMarshal.Write(
                    texel,
                    ToUnorm(color.r, 1023)
                        | ToUnorm(color.g, 1023) << 10
                        | ToUnorm(color.b, 1023) << 20
                        | ToUnorm(color.a, 3) << 30
                );
                return;
        }
        for (int i = 0; i < channels; i++)
        {
            float value = isAlphaOnly ? color.a : GetChannel(color, i);
            // With four half floats, TexelSize is 8 and the channels start at bytes 0, 2, 4 and 6.
            var target = texel[(i * TexelSize / channels)..];
            switch (type)
            {
                case PixelType.UnsignedByte:
                    // The integer cast cuts off the fraction, so 2.9 becomes 2, while normalized
                    // values are rounded.
                    target[0] = isInteger ? (byte)Math.Clamp(value, 0f, 255f) : (byte)ToUnorm(value, 255);
                    break;
                case PixelType.Byte:
                    // A normalized -1 becomes -127, stored as the byte 129.
                    target[0] = (byte)
                        (sbyte)
                            MathF.Round(
                                Math.Clamp(value, isInteger ? -128f : -1f, isInteger ? 127f : 1f) * (isInteger ? 1f : 127f)
                            );
                    break;
                case PixelType.UnsignedShort:
                    MemoryMarshal.Write(
                        target,
                        isInteger ? (ushort)Math.Clamp(value, 0f, 65535f) : (ushort)ToUnorm(value, 65535)
                    );
                    break;
                case PixelType.HalfFloat:
                    // Not clamped, so values above 1 are kept.
                    MemoryMarshal.Write(target, (Half)value);
                    break;
                case PixelType.Float:
                    MemoryMarshal.Write(target, value);
                    break;
                default:
                    throw new NotSupportedException($"Single texels with the type {type} cannot be written.");
            }
        }
    }

    public Color Read(ReadOnlySpan<byte> texel)
    {
        switch (type)
        {
            case PixelType.UnsignedShort565:
                uint p = MemoryMarshal.Read<ushort>(texel);
                return new((p >> 11) / 31f, (p >> 5 & 63) / 63f, (p & 31) / 31f);
            case PixelType.UnsignedInt2101010Rev:
                uint q = MemoryMarshal.Read<uint>(texel);
                return new((q & 1023) / 1023f, (q >> 10 & 1023) / 1023f, (q >> 20 & 1023) / 1023f, (q >> 30) / 3f);
        }
        // Channels that the format lacks keep these values: two channels give (r, g, 0, 1), alpha
        // alone gives (0, 0, 0, a).
        Span<float> values = [0f, 0f, 0f, 1f];
        for (int i = 0; i < channels; i++)
        {
            var source = texel[(i * TexelSize / channels)..];
            // The signed byte -128 would give about -1.008, so it is limited to -1, the same as
            // -127.
            values[isAlphaOnly ? 3 : i] = type switch
            {
                PixelType.UnsignedByte => source[0] / (isInteger ? 1f : 255f),
                PixelType.Byte => isInteger ? (sbyte)source[0] : Math.Max((sbyte)source[0] / 127f, -1f),
                PixelType.UnsignedShort => MemoryMarshal.Read<ushort>(source) / (isInteger ? 1f : 65535f),
                PixelType.HalfFloat => (float)MemoryMarshal.Read<Half>(source),
                PixelType.Float => MemoryMarshal.Read<float>(source),
                _ => throw new NotSupportedException($"Single texels with the type {type} cannot be read."),
            };
        }
        return new(values[0], values[1], values[2], values[3]);
    }

    static float GetChannel(Color color, int i) =>
        i switch
        {
            0 => color.r,
            1 => color.g,
            2 => color.b,
            _ => color.a,
        };

    /// <summary>
    /// The clamp keeps the result within max, so packed channels cannot spill into their neighbors'
    /// bits.
    /// </summary>
    static uint ToUnorm(float value, uint max) => (uint)MathF.Round(Mathf.Clamp01(value) * max);
}
