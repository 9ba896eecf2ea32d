using Engine.Rendering;
using Silk.NET.OpenGL;

namespace Engine;

/// <summary>What can be asked of a format without a device.</summary>
public static class GraphicsFormatExtensions
{
    /// <summary>Bytes of a texel, for compressed formats of a block of 4x4 texels.</summary>
    public static int BlockSize(this GraphicsFormat format) => FormatInfo.Of(format).BlockBytes;

    /// <summary>The channel of a format without colours that holds its light: red, or 3 for opacity; -1 where there are colours.</summary>
    public static int OnlyChannel(this GraphicsFormat format) =>
        FormatInfo.Of(format) switch
        {
            { AlphaOnly: true } => 3,
            { Layout: PixelFormat.Red or PixelFormat.RedInteger } => 0,
            _ => format
                is GraphicsFormat.BC4_UNorm
                    or GraphicsFormat.BC4_SNorm
                    or GraphicsFormat.EAC_R_UNorm
                    or GraphicsFormat.EAC_R_SNorm
                ? 0
                : -1,
        };
}
