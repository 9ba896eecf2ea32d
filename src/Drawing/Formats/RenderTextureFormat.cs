namespace Engine;

/// <summary>
/// The short list of what render textures are made of; each stands for one <see cref="GraphicsFormat"/>. The plain 32-bit
/// ones hold colours as they are seen, all others hold what shaders write.
/// </summary>
[ScriptApi]
public enum RenderTextureFormat
{
    ARGB32 = 0,
    Depth = 1,
    ARGBHalf = 2,
    Shadowmap = 3,
    RGB565 = 4,
    Default = 7,
    ARGB2101010 = 8,
    DefaultHDR = 9,
    ARGBFloat = 11,
    RGFloat = 12,
    RGHalf = 13,
    RFloat = 14,
    RHalf = 15,
    R8 = 16,
    RGB111110Float = 22,
}

public static class RenderTextureFormatExtensions
{
    public static GraphicsFormat ToGraphicsFormat(this RenderTextureFormat format) =>
        format switch
        {
            RenderTextureFormat.ARGB32 or RenderTextureFormat.Default => GraphicsFormat.R8G8B8A8_SRGB,
            RenderTextureFormat.ARGBHalf or RenderTextureFormat.DefaultHDR => GraphicsFormat.R16G16B16A16_SFloat,
            RenderTextureFormat.RGB565 => GraphicsFormat.R5G6B5_UNorm,
            RenderTextureFormat.ARGB2101010 => GraphicsFormat.A2B10G10R10_UNorm,
            RenderTextureFormat.ARGBFloat => GraphicsFormat.R32G32B32A32_SFloat,
            RenderTextureFormat.RGFloat => GraphicsFormat.R32G32_SFloat,
            RenderTextureFormat.RGHalf => GraphicsFormat.R16G16_SFloat,
            RenderTextureFormat.RFloat => GraphicsFormat.R32_SFloat,
            RenderTextureFormat.RHalf => GraphicsFormat.R16_SFloat,
            RenderTextureFormat.R8 => GraphicsFormat.R8_UNorm,
            RenderTextureFormat.RGB111110Float => GraphicsFormat.B10G11R11_UFloat,
            RenderTextureFormat.Depth or RenderTextureFormat.Shadowmap => GraphicsFormat.None,
            _ => throw new ArgumentOutOfRangeException(nameof(format), format, null),
        };
}
