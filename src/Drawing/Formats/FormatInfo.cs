using Silk.NET.OpenGL;

namespace Engine.Rendering;

enum FormatClass : byte
{
    Color,
    Integer,
    Depth,
    DepthStencil,
}

/// <summary>
/// Describes how OpenGL stores a format and the memory layout of its texels. Compressed formats store blocks of 4x4 texels; for
/// other formats, a block is a single texel.
/// </summary>
readonly record struct FormatInfo(
    SizedInternalFormat Internal,
    PixelFormat Layout,
    PixelType Type,
    int BlockBytes,
    FormatClass Class = FormatClass.Color,
    bool IsSrgb = false,
    int BlockSize = 1
)
{
    static readonly FormatInfo[] table = FormatTable.Build();

    public bool IsKnown => BlockBytes > 0;
    public bool IsCompressed => BlockSize > 1;
    public bool HasDepth => Class is FormatClass.Depth or FormatClass.DepthStencil;

    /// <summary>Gets the number of components of a texel.</summary>
    public int Channels =>
        Layout switch
        {
            PixelFormat.Red or PixelFormat.RedInteger => 1,
            PixelFormat.RG or PixelFormat.RGInteger => 2,
            PixelFormat.Rgb or PixelFormat.RgbInteger => 3,
            _ => 4,
        };

    /// <summary>Gets whether the format has only an alpha channel.</summary>
    public bool IsAlphaOnly { get; init; }

    public static FormatInfo Get(GraphicsFormat format) => (uint)format < (uint)table.Length ? table[(int)format] : default;

    /// <summary>Returns the number of bytes of one mip level of one slice.</summary>
    public int GetSize(int width, int height) =>
        (width + BlockSize - 1) / BlockSize * ((height + BlockSize - 1) / BlockSize) * BlockBytes;
}
