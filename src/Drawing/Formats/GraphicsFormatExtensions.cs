using Engine.Rendering;

namespace Engine;

/// <summary>What can be asked of a format without a device.</summary>
public static class GraphicsFormatExtensions
{
    /// <summary>Shaders read and write linear colours, the texels are encoded.</summary>
    public static bool IsSRGB(this GraphicsFormat format) => FormatInfo.Of(format).Srgb;

    /// <summary>Bytes of a texel, for compressed formats of a block of 4x4 texels.</summary>
    public static int BlockSize(this GraphicsFormat format) => FormatInfo.Of(format).BlockBytes;
}
