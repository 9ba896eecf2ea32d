using Silk.NET.OpenGL;
using static Engine.GraphicsFormat;
using static Silk.NET.OpenGL.SizedInternalFormat;

namespace Engine.Rendering;

/// <summary>Creates the table for <see cref="FormatInfo.Of"/>.</summary>
static class FormatTable
{
    // Formats from extensions that are missing in the enum of the OpenGL binding.
    const SizedInternalFormat SR8 = (SizedInternalFormat)0x8FBD;
    const SizedInternalFormat SRG8 = (SizedInternalFormat)0x8FBE;

    static readonly PixelFormat[] colors = [PixelFormat.Red, PixelFormat.RG, PixelFormat.Rgb, PixelFormat.Rgba];
    static readonly PixelFormat[] integers =
    [
        PixelFormat.RedInteger,
        PixelFormat.RGInteger,
        PixelFormat.RgbInteger,
        PixelFormat.RgbaInteger,
    ];

    public static FormatInfo[] Build()
    {
        var table = new FormatInfo[(int)EAC_R_SNorm + 1];

        // Adds formats with one to four channels of the same type.
        void Row(FormatClass kind, GraphicsFormat first, PixelType type, int bytes, params SizedInternalFormat[] formats)
        {
            PixelFormat[] channels = kind == FormatClass.Integer ? integers : colors;
            for (int i = 0; i < 4; i++)
                table[(int)first + i] = new(formats[i], channels[i], type, bytes * (i + 1), kind, first == R8_SRGB);
        }
        Row(FormatClass.Color, R8_SRGB, PixelType.UnsignedByte, 1, SR8, SRG8, Srgb8, Srgb8Alpha8);
        Row(FormatClass.Color, R8_UNorm, PixelType.UnsignedByte, 1, R8, RG8, Rgb8, Rgba8);
        Row(FormatClass.Color, R8_SNorm, PixelType.Byte, 1, R8SNorm, RG8SNorm, Rgb8SNorm, Rgba8SNorm);
        Row(FormatClass.Integer, R8_UInt, PixelType.UnsignedByte, 1, R8ui, RG8ui, Rgb8ui, Rgba8ui);
        Row(FormatClass.Integer, R8_SInt, PixelType.Byte, 1, R8i, RG8i, Rgb8i, Rgba8i);
        Row(FormatClass.Color, R16_UNorm, PixelType.UnsignedShort, 2, R16, RG16, Rgb16, Rgba16);
        Row(FormatClass.Color, R16_SNorm, PixelType.Short, 2, R16SNorm, RG16SNorm, Rgb16SNorm, Rgba16SNorm);
        Row(FormatClass.Integer, R16_UInt, PixelType.UnsignedShort, 2, R16ui, RG16ui, Rgb16ui, Rgba16ui);
        Row(FormatClass.Integer, R16_SInt, PixelType.Short, 2, R16i, RG16i, Rgb16i, Rgba16i);
        Row(FormatClass.Integer, R32_UInt, PixelType.UnsignedInt, 4, R32ui, RG32ui, Rgb32ui, Rgba32ui);
        Row(FormatClass.Integer, R32_SInt, PixelType.Int, 4, R32i, RG32i, Rgb32i, Rgba32i);
        Row(FormatClass.Color, R16_SFloat, PixelType.HalfFloat, 2, R16f, RG16f, Rgb16f, Rgba16f);
        Row(FormatClass.Color, R32_SFloat, PixelType.Float, 4, R32f, RG32f, Rgb32f, Rgba32f);

        void One(GraphicsFormat format, FormatInfo info) => table[(int)format] = info;
        One(A8_UNorm, new(R8, PixelFormat.Red, PixelType.UnsignedByte, 1) { AlphaOnly = true });
        One(A16_UNorm, new(R16, PixelFormat.Red, PixelType.UnsignedShort, 2) { AlphaOnly = true });
        One(R5G6B5_UNorm, new((SizedInternalFormat)InternalFormat.Rgb565, PixelFormat.Rgb, PixelType.UnsignedShort565, 2));
        One(E5B9G9R9_UFloat, new(Rgb9E5, PixelFormat.Rgb, PixelType.UnsignedInt5999Rev, 4));
        One(B10G11R11_UFloat, new(R11fG11fB10f, PixelFormat.Rgb, PixelType.UnsignedInt10f11f11fRev, 4));
        One(A2B10G10R10_UNorm, new(Rgb10A2, PixelFormat.Rgba, PixelType.UnsignedInt2101010Rev, 4));

        void Depth(GraphicsFormat format, SizedInternalFormat internalFormat, PixelType type, int bytes, bool stencil = false) =>
            One(
                format,
                new(
                    internalFormat,
                    stencil ? PixelFormat.DepthStencil : PixelFormat.DepthComponent,
                    type,
                    bytes,
                    stencil ? FormatClass.DepthStencil : FormatClass.Depth
                )
            );
        Depth(D16_UNorm, DepthComponent16, PixelType.UnsignedShort, 2);
        Depth(D24_UNorm, DepthComponent24, PixelType.UnsignedInt, 4);
        Depth(D24_UNorm_S8_UInt, Depth24Stencil8, PixelType.UnsignedInt248, 4, true);
        Depth(D32_SFloat, DepthComponent32f, PixelType.Float, 4);
        Depth(D32_SFloat_S8_UInt, Depth32fStencil8, (PixelType)GLEnum.Float32UnsignedInt248Rev, 8, true);

        void Blocks(GraphicsFormat format, InternalFormat internalFormat, int bytes, bool srgb = false) =>
            One(format, new((SizedInternalFormat)internalFormat, PixelFormat.Rgba, 0, bytes, Srgb: srgb, BlockSize: 4));
        Blocks(BC1_SRGB, InternalFormat.CompressedSrgbAlphaS3TCDxt1Ext, 8, true);
        Blocks(BC1_UNorm, InternalFormat.CompressedRgbaS3TCDxt1Ext, 8);
        Blocks(BC2_SRGB, InternalFormat.CompressedSrgbAlphaS3TCDxt3Ext, 16, true);
        Blocks(BC2_UNorm, InternalFormat.CompressedRgbaS3TCDxt3Ext, 16);
        Blocks(BC3_SRGB, InternalFormat.CompressedSrgbAlphaS3TCDxt5Ext, 16, true);
        Blocks(BC3_UNorm, InternalFormat.CompressedRgbaS3TCDxt5Ext, 16);
        Blocks(BC4_UNorm, InternalFormat.CompressedRedRgtc1, 8);
        Blocks(BC4_SNorm, InternalFormat.CompressedSignedRedRgtc1, 8);
        Blocks(BC5_UNorm, InternalFormat.CompressedRGRgtc2, 16);
        Blocks(BC5_SNorm, InternalFormat.CompressedSignedRGRgtc2, 16);
        Blocks(BC6H_UFloat, InternalFormat.CompressedRgbBptcUnsignedFloat, 16);
        Blocks(BC6H_SFloat, InternalFormat.CompressedRgbBptcSignedFloat, 16);
        Blocks(BC7_SRGB, InternalFormat.CompressedSrgbAlphaBptcUnorm, 16, true);
        Blocks(BC7_UNorm, InternalFormat.CompressedRgbaBptcUnorm, 16);
        Blocks(ETC2_RGB_SRGB, InternalFormat.CompressedSrgb8Etc2, 8, true);
        Blocks(ETC2_RGB_UNorm, InternalFormat.CompressedRgb8Etc2, 8);
        Blocks(ETC2_RGB_A1_SRGB, InternalFormat.CompressedSrgb8PunchthroughAlpha1Etc2, 8, true);
        Blocks(ETC2_RGB_A1_UNorm, InternalFormat.CompressedRgb8PunchthroughAlpha1Etc2, 8);
        Blocks(ETC2_RGBA_SRGB, InternalFormat.CompressedSrgb8Alpha8Etc2Eac, 16, true);
        Blocks(ETC2_RGBA_UNorm, InternalFormat.CompressedRgba8Etc2Eac, 16);
        Blocks(EAC_R_UNorm, InternalFormat.CompressedR11Eac, 8);
        Blocks(EAC_R_SNorm, InternalFormat.CompressedSignedR11Eac, 8);
        return table;
    }
}
