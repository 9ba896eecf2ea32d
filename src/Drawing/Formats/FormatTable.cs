using Silk.NET.OpenGL;

namespace Engine.Rendering;

/// <summary>Fills the table that <see cref="FormatInfo.Of"/> reads.</summary>
static class FormatTable
{
    // From extensions that the binding's enumeration of sized formats leaves out.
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
        var table = new FormatInfo[(int)GraphicsFormat.EAC_R_SNorm + 1];

        // One to four channels of one kind.
        void Row(GraphicsFormat first, PixelType type, int bytes, bool integer, params SizedInternalFormat[] formats)
        {
            for (int i = 0; i < 4; i++)
                table[(int)first + i] = new(
                    formats[i],
                    (integer ? integers : colors)[i],
                    type,
                    bytes * (i + 1),
                    integer ? FormatClass.Integer : FormatClass.Color,
                    first == GraphicsFormat.R8_SRGB
                );
        }
        Row(
            GraphicsFormat.R8_SRGB,
            PixelType.UnsignedByte,
            1,
            false,
            SR8,
            SRG8,
            SizedInternalFormat.Srgb8,
            SizedInternalFormat.Srgb8Alpha8
        );
        Row(
            GraphicsFormat.R8_UNorm,
            PixelType.UnsignedByte,
            1,
            false,
            SizedInternalFormat.R8,
            SizedInternalFormat.RG8,
            SizedInternalFormat.Rgb8,
            SizedInternalFormat.Rgba8
        );
        Row(
            GraphicsFormat.R8_SNorm,
            PixelType.Byte,
            1,
            false,
            SizedInternalFormat.R8SNorm,
            SizedInternalFormat.RG8SNorm,
            SizedInternalFormat.Rgb8SNorm,
            SizedInternalFormat.Rgba8SNorm
        );
        Row(
            GraphicsFormat.R8_UInt,
            PixelType.UnsignedByte,
            1,
            true,
            SizedInternalFormat.R8ui,
            SizedInternalFormat.RG8ui,
            SizedInternalFormat.Rgb8ui,
            SizedInternalFormat.Rgba8ui
        );
        Row(
            GraphicsFormat.R8_SInt,
            PixelType.Byte,
            1,
            true,
            SizedInternalFormat.R8i,
            SizedInternalFormat.RG8i,
            SizedInternalFormat.Rgb8i,
            SizedInternalFormat.Rgba8i
        );
        Row(
            GraphicsFormat.R16_UNorm,
            PixelType.UnsignedShort,
            2,
            false,
            SizedInternalFormat.R16,
            SizedInternalFormat.RG16,
            SizedInternalFormat.Rgb16,
            SizedInternalFormat.Rgba16
        );
        Row(
            GraphicsFormat.R16_SNorm,
            PixelType.Short,
            2,
            false,
            SizedInternalFormat.R16SNorm,
            SizedInternalFormat.RG16SNorm,
            SizedInternalFormat.Rgb16SNorm,
            SizedInternalFormat.Rgba16SNorm
        );
        Row(
            GraphicsFormat.R16_UInt,
            PixelType.UnsignedShort,
            2,
            true,
            SizedInternalFormat.R16ui,
            SizedInternalFormat.RG16ui,
            SizedInternalFormat.Rgb16ui,
            SizedInternalFormat.Rgba16ui
        );
        Row(
            GraphicsFormat.R16_SInt,
            PixelType.Short,
            2,
            true,
            SizedInternalFormat.R16i,
            SizedInternalFormat.RG16i,
            SizedInternalFormat.Rgb16i,
            SizedInternalFormat.Rgba16i
        );
        Row(
            GraphicsFormat.R32_UInt,
            PixelType.UnsignedInt,
            4,
            true,
            SizedInternalFormat.R32ui,
            SizedInternalFormat.RG32ui,
            SizedInternalFormat.Rgb32ui,
            SizedInternalFormat.Rgba32ui
        );
        Row(
            GraphicsFormat.R32_SInt,
            PixelType.Int,
            4,
            true,
            SizedInternalFormat.R32i,
            SizedInternalFormat.RG32i,
            SizedInternalFormat.Rgb32i,
            SizedInternalFormat.Rgba32i
        );
        Row(
            GraphicsFormat.R16_SFloat,
            PixelType.HalfFloat,
            2,
            false,
            SizedInternalFormat.R16f,
            SizedInternalFormat.RG16f,
            SizedInternalFormat.Rgb16f,
            SizedInternalFormat.Rgba16f
        );
        Row(
            GraphicsFormat.R32_SFloat,
            PixelType.Float,
            4,
            false,
            SizedInternalFormat.R32f,
            SizedInternalFormat.RG32f,
            SizedInternalFormat.Rgb32f,
            SizedInternalFormat.Rgba32f
        );

        void One(GraphicsFormat format, FormatInfo info) => table[(int)format] = info;
        One(
            GraphicsFormat.A8_UNorm,
            new(SizedInternalFormat.R8, PixelFormat.Red, PixelType.UnsignedByte, 1) { AlphaOnly = true }
        );
        One(
            GraphicsFormat.A16_UNorm,
            new(SizedInternalFormat.R16, PixelFormat.Red, PixelType.UnsignedShort, 2) { AlphaOnly = true }
        );
        One(
            GraphicsFormat.R5G6B5_UNorm,
            new((SizedInternalFormat)InternalFormat.Rgb565, PixelFormat.Rgb, PixelType.UnsignedShort565, 2)
        );
        One(GraphicsFormat.E5B9G9R9_UFloat, new(SizedInternalFormat.Rgb9E5, PixelFormat.Rgb, PixelType.UnsignedInt5999Rev, 4));
        One(
            GraphicsFormat.B10G11R11_UFloat,
            new(SizedInternalFormat.R11fG11fB10f, PixelFormat.Rgb, PixelType.UnsignedInt10f11f11fRev, 4)
        );
        One(
            GraphicsFormat.A2B10G10R10_UNorm,
            new(SizedInternalFormat.Rgb10A2, PixelFormat.Rgba, PixelType.UnsignedInt2101010Rev, 4)
        );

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
        Depth(GraphicsFormat.D16_UNorm, SizedInternalFormat.DepthComponent16, PixelType.UnsignedShort, 2);
        Depth(GraphicsFormat.D24_UNorm, SizedInternalFormat.DepthComponent24, PixelType.UnsignedInt, 4);
        Depth(GraphicsFormat.D24_UNorm_S8_UInt, SizedInternalFormat.Depth24Stencil8, PixelType.UnsignedInt248, 4, true);
        Depth(GraphicsFormat.D32_SFloat, SizedInternalFormat.DepthComponent32f, PixelType.Float, 4);
        Depth(
            GraphicsFormat.D32_SFloat_S8_UInt,
            SizedInternalFormat.Depth32fStencil8,
            (PixelType)GLEnum.Float32UnsignedInt248Rev,
            8,
            true
        );

        void Blocks(GraphicsFormat format, InternalFormat internalFormat, int bytes, bool srgb = false) =>
            One(format, new((SizedInternalFormat)internalFormat, PixelFormat.Rgba, 0, bytes, Srgb: srgb, BlockSize: 4));
        Blocks(GraphicsFormat.BC1_SRGB, InternalFormat.CompressedSrgbAlphaS3TCDxt1Ext, 8, true);
        Blocks(GraphicsFormat.BC1_UNorm, InternalFormat.CompressedRgbaS3TCDxt1Ext, 8);
        Blocks(GraphicsFormat.BC2_SRGB, InternalFormat.CompressedSrgbAlphaS3TCDxt3Ext, 16, true);
        Blocks(GraphicsFormat.BC2_UNorm, InternalFormat.CompressedRgbaS3TCDxt3Ext, 16);
        Blocks(GraphicsFormat.BC3_SRGB, InternalFormat.CompressedSrgbAlphaS3TCDxt5Ext, 16, true);
        Blocks(GraphicsFormat.BC3_UNorm, InternalFormat.CompressedRgbaS3TCDxt5Ext, 16);
        Blocks(GraphicsFormat.BC4_UNorm, InternalFormat.CompressedRedRgtc1, 8);
        Blocks(GraphicsFormat.BC4_SNorm, InternalFormat.CompressedSignedRedRgtc1, 8);
        Blocks(GraphicsFormat.BC5_UNorm, InternalFormat.CompressedRGRgtc2, 16);
        Blocks(GraphicsFormat.BC5_SNorm, InternalFormat.CompressedSignedRGRgtc2, 16);
        Blocks(GraphicsFormat.BC6H_UFloat, InternalFormat.CompressedRgbBptcUnsignedFloat, 16);
        Blocks(GraphicsFormat.BC6H_SFloat, InternalFormat.CompressedRgbBptcSignedFloat, 16);
        Blocks(GraphicsFormat.BC7_SRGB, InternalFormat.CompressedSrgbAlphaBptcUnorm, 16, true);
        Blocks(GraphicsFormat.BC7_UNorm, InternalFormat.CompressedRgbaBptcUnorm, 16);
        Blocks(GraphicsFormat.ETC2_RGB_SRGB, InternalFormat.CompressedSrgb8Etc2, 8, true);
        Blocks(GraphicsFormat.ETC2_RGB_UNorm, InternalFormat.CompressedRgb8Etc2, 8);
        Blocks(GraphicsFormat.ETC2_RGB_A1_SRGB, InternalFormat.CompressedSrgb8PunchthroughAlpha1Etc2, 8, true);
        Blocks(GraphicsFormat.ETC2_RGB_A1_UNorm, InternalFormat.CompressedRgb8PunchthroughAlpha1Etc2, 8);
        Blocks(GraphicsFormat.ETC2_RGBA_SRGB, InternalFormat.CompressedSrgb8Alpha8Etc2Eac, 16, true);
        Blocks(GraphicsFormat.ETC2_RGBA_UNorm, InternalFormat.CompressedRgba8Etc2Eac, 16);
        Blocks(GraphicsFormat.EAC_R_UNorm, InternalFormat.CompressedR11Eac, 8);
        Blocks(GraphicsFormat.EAC_R_SNorm, InternalFormat.CompressedSignedR11Eac, 8);
        return table;
    }
}
