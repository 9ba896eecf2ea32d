using Engine.Rendering;

namespace Engine;

/// <summary>What can be asked of a format without a device.</summary>
public static class GraphicsFormatExtensions
{
    /// <summary>Bytes of a texel, for compressed formats of a block of 4x4 texels.</summary>
    public static int BlockSize(this GraphicsFormat format) => FormatInfo.Of(format).BlockBytes;
}
