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
/// How OpenGL stores a format, and how its texels lie in the program's memory. Compressed formats store blocks of 4x4
/// texels; all others are blocks of one.
/// </summary>
readonly record struct FormatInfo(
    SizedInternalFormat Internal,
    PixelFormat Layout,
    PixelType Type,
    int BlockBytes,
    FormatClass Class = FormatClass.Color,
    bool Srgb = false,
    int BlockSize = 1
)
{
    static readonly FormatInfo[] table = FormatTable.Build();

    public bool Known => BlockBytes > 0;
    public bool Compressed => BlockSize > 1;
    public bool HasDepth => Class is FormatClass.Depth or FormatClass.DepthStencil;

    /// <summary>The numbers that a texel consists of.</summary>
    public int Channels =>
        Layout switch
        {
            PixelFormat.Red or PixelFormat.RedInteger => 1,
            PixelFormat.RG or PixelFormat.RGInteger => 2,
            PixelFormat.Rgb or PixelFormat.RgbInteger => 3,
            _ => 4,
        };

    /// <summary>Texels of a format without colour read as opacity.</summary>
    public bool AlphaOnly { get; init; }

    public static FormatInfo Of(GraphicsFormat format) => (uint)format < (uint)table.Length ? table[(int)format] : default;

    /// <summary>Bytes of one level of one slice.</summary>
    public int SizeOf(int width, int height) =>
        (width + BlockSize - 1) / BlockSize * ((height + BlockSize - 1) / BlockSize) * BlockBytes;
}
