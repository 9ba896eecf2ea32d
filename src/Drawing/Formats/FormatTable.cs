/*
 * Builds the array that FormatInfo keeps and indexes with the numeric value of a GraphicsFormat.
 * Local functions fill it by family: runs of one to four equal channels, single packed or
 * alpha-only formats, depth formats and block-compressed formats. Each writes straight to the
 * index of its format, and entries that none of them writes stay default, which FormatInfo reports
 * as unknown.
 */
using Silk.NET.OpenGL;
using static Engine.GraphicsFormat;
using static Silk.NET.OpenGL.SizedInternalFormat;

namespace Engine.Rendering;

/// <summary>Creates the table for <see cref="FormatInfo.Get"/>.</summary>
static class FormatTable
{
    // Formats from extensions that are missing in the enum of the OpenGL binding.
    const SizedInternalFormat SR8 = (SizedInternalFormat)0x8FBD;
    const SizedInternalFormat SRG8 = (SizedInternalFormat)0x8FBE;

    /// <summary>
    /// Both arrays are indexed by the channel count minus one. Integer textures need their own
    /// layouts, because OpenGL rejects transfers that mix integer and normalized or float formats.
    /// </summary>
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
        // EAC_R_SNorm must stay the highest value that is added. A format beyond it would be out
        // of range here, and the exception would surface while FormatInfo is initialized.
        var table = new FormatInfo[(int)EAC_R_SNorm + 1];

        // Adds formats with one to four channels of the same type.
        void AddChannels(
            FormatClass formatClass,
            GraphicsFormat first,
            PixelType type,
            int bytes,
            params SizedInternalFormat[] formats
        )
        {
            PixelFormat[] channels = formatClass == FormatClass.Integer ? integers : colors;
            // Relies on the four formats having consecutive enum values in the order R, RG, RGB,
            // RGBA, and on four internal formats being passed. For R16_SFloat, i = 3 fills
            // R16G16B16A16_SFloat with Rgba16f and 2 * 4 = 8 bytes. The sRGB flag is set just for
            // the run that starts at R8_SRGB.
            for (int i = 0; i < 4; i++)
                table[(int)first + i] = new(formats[i], channels[i], type, bytes * (i + 1), formatClass, first == R8_SRGB);
        }
        AddChannels(FormatClass.Color, R8_SRGB, PixelType.UnsignedByte, 1, SR8, SRG8, Srgb8, Srgb8Alpha8);
        AddChannels(FormatClass.Color, R8_UNorm, PixelType.UnsignedByte, 1, R8, RG8, Rgb8, Rgba8);
        AddChannels(FormatClass.Color, R8_SNorm, PixelType.Byte, 1, R8SNorm, RG8SNorm, Rgb8SNorm, Rgba8SNorm);
        AddChannels(FormatClass.Integer, R8_UInt, PixelType.UnsignedByte, 1, R8ui, RG8ui, Rgb8ui, Rgba8ui);
        AddChannels(FormatClass.Integer, R8_SInt, PixelType.Byte, 1, R8i, RG8i, Rgb8i, Rgba8i);
        AddChannels(FormatClass.Color, R16_UNorm, PixelType.UnsignedShort, 2, R16, RG16, Rgb16, Rgba16);
        AddChannels(FormatClass.Color, R16_SNorm, PixelType.Short, 2, R16SNorm, RG16SNorm, Rgb16SNorm, Rgba16SNorm);
        AddChannels(FormatClass.Integer, R16_UInt, PixelType.UnsignedShort, 2, R16ui, RG16ui, Rgb16ui, Rgba16ui);
        AddChannels(FormatClass.Integer, R16_SInt, PixelType.Short, 2, R16i, RG16i, Rgb16i, Rgba16i);
        AddChannels(FormatClass.Integer, R32_UInt, PixelType.UnsignedInt, 4, R32ui, RG32ui, Rgb32ui, Rgba32ui);
        AddChannels(FormatClass.Integer, R32_SInt, PixelType.Int, 4, R32i, RG32i, Rgb32i, Rgba32i);
        AddChannels(FormatClass.Color, R16_SFloat, PixelType.HalfFloat, 2, R16f, RG16f, Rgb16f, Rgba16f);
        AddChannels(FormatClass.Color, R32_SFloat, PixelType.Float, 4, R32f, RG32f, Rgb32f, Rgba32f);

        void Add(GraphicsFormat format, FormatInfo info) => table[(int)format] = info;
        // Alpha-only formats are stored in the red channel. The flag lets GetOnlyChannel return 3
        // for them instead of the 0 that their red layout would give.
        Add(A8_UNorm, new(R8, PixelFormat.Red, PixelType.UnsignedByte, 1) { IsAlphaOnly = true });
        Add(A16_UNorm, new(R16, PixelFormat.Red, PixelType.UnsignedShort, 2) { IsAlphaOnly = true });
        // Packed formats hold all channels in one value, so the byte count is that of the whole
        // texel: 5 + 6 + 5 bits make 2 bytes.
        Add(R5G6B5_UNorm, new((SizedInternalFormat)InternalFormat.Rgb565, PixelFormat.Rgb, PixelType.UnsignedShort565, 2));
        Add(E5B9G9R9_UFloat, new(Rgb9E5, PixelFormat.Rgb, PixelType.UnsignedInt5999Rev, 4));
        Add(B10G11R11_UFloat, new(R11fG11fB10f, PixelFormat.Rgb, PixelType.UnsignedInt10f11f11fRev, 4));
        Add(A2B10G10R10_UNorm, new(Rgb10A2, PixelFormat.Rgba, PixelType.UnsignedInt2101010Rev, 4));

        // The stencil flag sets both the pixel layout and the class, which have to agree; HasDepth
        // is true for either class.
        void AddDepth(
            GraphicsFormat format,
            SizedInternalFormat internalFormat,
            PixelType type,
            int bytes,
            bool stencil = false
        ) =>
            Add(
                format,
                new(
                    internalFormat,
                    stencil ? PixelFormat.DepthStencil : PixelFormat.DepthComponent,
                    type,
                    bytes,
                    stencil ? FormatClass.DepthStencil : FormatClass.Depth
                )
            );
        AddDepth(D16_UNorm, DepthComponent16, PixelType.UnsignedShort, 2);
        // The transfer type is a 32-bit integer, so a texel takes 4 bytes although only 24 bits
        // are depth.
        AddDepth(D24_UNorm, DepthComponent24, PixelType.UnsignedInt, 4);
        AddDepth(D24_UNorm_S8_UInt, Depth24Stencil8, PixelType.UnsignedInt248, 4, true);
        AddDepth(D32_SFloat, DepthComponent32f, PixelType.Float, 4);
        // A texel is a 4-byte float followed by a 4-byte word that holds the stencil in 8 of its
        // bits, hence 8 bytes.
        AddDepth(D32_SFloat_S8_UInt, Depth32fStencil8, (PixelType)GLEnum.Float32UnsignedInt248Rev, 8, true);

        // Here bytes counts a block of 4x4 texels, and GetSize rounds up to whole blocks: a 10x10
        // level with 8-byte blocks has 3 * 3 * 8 = 72 bytes. The pixel type is 0 because OpenGL
        // takes compressed data without one. The layout is Rgba whatever the format contains, so
        // Channels returns 4 even for BC4, and GetOnlyChannel has to list the single-channel
        // formats by name.
        void AddCompressed(GraphicsFormat format, InternalFormat internalFormat, int bytes, bool srgb = false) =>
            Add(format, new((SizedInternalFormat)internalFormat, PixelFormat.Rgba, 0, bytes, IsSrgb: srgb, BlockSize: 4));
        AddCompressed(BC1_SRGB, InternalFormat.CompressedSrgbAlphaS3TCDxt1Ext, 8, true);
        AddCompressed(BC1_UNorm, InternalFormat.CompressedRgbaS3TCDxt1Ext, 8);
        AddCompressed(BC2_SRGB, InternalFormat.CompressedSrgbAlphaS3TCDxt3Ext, 16, true);
        AddCompressed(BC2_UNorm, InternalFormat.CompressedRgbaS3TCDxt3Ext, 16);
        AddCompressed(BC3_SRGB, InternalFormat.CompressedSrgbAlphaS3TCDxt5Ext, 16, true);
        AddCompressed(BC3_UNorm, InternalFormat.CompressedRgbaS3TCDxt5Ext, 16);
        // One channel takes 8 bytes per block, so the two channels of BC5 take 16.
        AddCompressed(BC4_UNorm, InternalFormat.CompressedRedRgtc1, 8);
        AddCompressed(BC4_SNorm, InternalFormat.CompressedSignedRedRgtc1, 8);
        AddCompressed(BC5_UNorm, InternalFormat.CompressedRGRgtc2, 16);
        AddCompressed(BC5_SNorm, InternalFormat.CompressedSignedRGRgtc2, 16);
        AddCompressed(BC6H_UFloat, InternalFormat.CompressedRgbBptcUnsignedFloat, 16);
        AddCompressed(BC6H_SFloat, InternalFormat.CompressedRgbBptcSignedFloat, 16);
        AddCompressed(BC7_SRGB, InternalFormat.CompressedSrgbAlphaBptcUnorm, 16, true);
        AddCompressed(BC7_UNorm, InternalFormat.CompressedRgbaBptcUnorm, 16);
        AddCompressed(ETC2_RGB_SRGB, InternalFormat.CompressedSrgb8Etc2, 8, true);
        AddCompressed(ETC2_RGB_UNorm, InternalFormat.CompressedRgb8Etc2, 8);
        AddCompressed(ETC2_RGB_A1_SRGB, InternalFormat.CompressedSrgb8PunchthroughAlpha1Etc2, 8, true);
        AddCompressed(ETC2_RGB_A1_UNorm, InternalFormat.CompressedRgb8PunchthroughAlpha1Etc2, 8);
        // Full alpha adds a second 8-byte block to the color block, while the one-bit alpha of the
        // A1 formats fits into the 8 bytes.
        AddCompressed(ETC2_RGBA_SRGB, InternalFormat.CompressedSrgb8Alpha8Etc2Eac, 16, true);
        AddCompressed(ETC2_RGBA_UNorm, InternalFormat.CompressedRgba8Etc2Eac, 16);
        AddCompressed(EAC_R_UNorm, InternalFormat.CompressedR11Eac, 8);
        AddCompressed(EAC_R_SNorm, InternalFormat.CompressedSignedR11Eac, 8);
        return table;
    }
}
