using Engine.Rendering;

namespace Engine;

/// <summary>What can be asked of a format without a device.</summary>
public static class GraphicsFormatExtensions
{
    /// <summary>Shaders read and write linear colours, the texels are encoded.</summary>
    public static bool IsSRGB(this GraphicsFormat format) => FormatInfo.Of(format).Srgb;

    /// <summary>The same texels taken as they are; a format without encoding is its own counterpart.</summary>
    public static GraphicsFormat ToLinear(this GraphicsFormat format) =>
        !format.IsSRGB() ? format
        : format <= GraphicsFormat.R8G8B8A8_SRGB ? format + (GraphicsFormat.R8_UNorm - GraphicsFormat.R8_SRGB)
        : format + 1;

    /// <summary>Bytes of a texel, for compressed formats of a block of 4x4 texels.</summary>
    public static int BlockSize(this GraphicsFormat format) => FormatInfo.Of(format).BlockBytes;

    public static bool HasDepth(this GraphicsFormat format) => FormatInfo.Of(format).HasDepth;

    public static bool IsCompressed(this GraphicsFormat format) => FormatInfo.Of(format).Compressed;
}
