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
    readonly bool alphaOnly;
    readonly bool integer;

    PixelCodec(FormatInfo info)
    {
        type = info.Type;
        Bytes = info.BlockBytes;
        alphaOnly = info.AlphaOnly;
        integer = info.Class == FormatClass.Integer;
        channels = info.Channels;
    }

    public int Bytes { get; }

    public static PixelCodec Of(GraphicsFormat format)
    {
        var info = FormatInfo.Of(format);
        return info.Compressed || !info.Known || info.HasDepth
            ? throw new NotSupportedException($"Single texels with the format {format} cannot be read or written.")
            : new(info);
    }

    public void Write(Span<byte> texel, Color color)
    {
        switch (type)
        {
            case PixelType.UnsignedShort565:
                MemoryMarshal.Write(texel, (ushort)(Unorm(color.r, 31) << 11 | Unorm(color.g, 63) << 5 | Unorm(color.b, 31)));
                return;
            case PixelType.UnsignedInt2101010Rev:
                MemoryMarshal.Write(
                    texel,
                    Unorm(color.r, 1023) | Unorm(color.g, 1023) << 10 | Unorm(color.b, 1023) << 20 | Unorm(color.a, 3) << 30
                );
                return;
        }
        for (int i = 0; i < channels; i++)
        {
            float value = alphaOnly ? color.a : Channel(color, i);
            var target = texel[(i * Bytes / channels)..];
            switch (type)
            {
                case PixelType.UnsignedByte:
                    target[0] = integer ? (byte)Math.Clamp(value, 0f, 255f) : (byte)Unorm(value, 255);
                    break;
                case PixelType.Byte:
                    target[0] = (byte)
                        (sbyte)MathF.Round(Math.Clamp(value, integer ? -128f : -1f, integer ? 127f : 1f) * (integer ? 1f : 127f));
                    break;
                case PixelType.UnsignedShort:
                    MemoryMarshal.Write(target, integer ? (ushort)Math.Clamp(value, 0f, 65535f) : (ushort)Unorm(value, 65535));
                    break;
                case PixelType.HalfFloat:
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
        Span<float> values = [0f, 0f, 0f, 1f];
        for (int i = 0; i < channels; i++)
        {
            var source = texel[(i * Bytes / channels)..];
            values[alphaOnly ? 3 : i] = type switch
            {
                PixelType.UnsignedByte => source[0] / (integer ? 1f : 255f),
                PixelType.Byte => integer ? (sbyte)source[0] : Math.Max((sbyte)source[0] / 127f, -1f),
                PixelType.UnsignedShort => MemoryMarshal.Read<ushort>(source) / (integer ? 1f : 65535f),
                PixelType.HalfFloat => (float)MemoryMarshal.Read<Half>(source),
                PixelType.Float => MemoryMarshal.Read<float>(source),
                _ => throw new NotSupportedException($"Single texels with the type {type} cannot be read."),
            };
        }
        return new(values[0], values[1], values[2], values[3]);
    }

    static float Channel(Color color, int i) =>
        i switch
        {
            0 => color.r,
            1 => color.g,
            2 => color.b,
            _ => color.a,
        };

    static uint Unorm(float value, uint max) => (uint)MathF.Round(Mathf.Clamp01(value) * max);
}
