using Engine.Rendering;
using Silk.NET.OpenGL;

namespace Engine;

/// <summary>Extension methods that describe formats without access to the GPU.</summary>
public static class GraphicsFormatExtensions
{
    /// <summary>Returns the number of bytes of a texel, or of a block of 4x4 texels for compressed formats.</summary>
    public static int GetBlockSize(this GraphicsFormat format) => FormatInfo.Get(format).BlockBytes;

    /// <summary>
    /// Returns the index of the only channel of a single-channel format: 0 for red or 3 for alpha. Returns -1 for all other
    /// formats.
    /// </summary>
    public static int GetOnlyChannel(this GraphicsFormat format) =>
        FormatInfo.Get(format) switch
        {
            { IsAlphaOnly: true } => 3,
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
