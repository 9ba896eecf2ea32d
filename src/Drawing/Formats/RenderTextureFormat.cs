namespace Engine;

/// <summary>
/// Specifies common formats of render textures. The values are those of <see cref="GraphicsFormat"/>, so scripts can pass either
/// as a number. ARGB32 is sRGB-encoded; all other formats store values as shaders write them.
/// </summary>
[ScriptApi]
public enum RenderTextureFormat
{
    /// <summary>Depth only. The number of bits is specified when the texture is created.</summary>
    Depth = GraphicsFormat.None,
    Default = GraphicsFormat.R8G8B8A8_SRGB,
    ARGB32 = GraphicsFormat.R8G8B8A8_SRGB,
    DefaultHDR = GraphicsFormat.R16G16B16A16_SFloat,
    ARGBHalf = GraphicsFormat.R16G16B16A16_SFloat,
    RGB565 = GraphicsFormat.R5G6B5_UNorm,
    ARGB2101010 = GraphicsFormat.A2B10G10R10_UNorm,
    ARGBFloat = GraphicsFormat.R32G32B32A32_SFloat,
    RGFloat = GraphicsFormat.R32G32_SFloat,
    RGHalf = GraphicsFormat.R16G16_SFloat,
    RFloat = GraphicsFormat.R32_SFloat,
    RHalf = GraphicsFormat.R16_SFloat,
    R8 = GraphicsFormat.R8_UNorm,
    RGB111110Float = GraphicsFormat.B10G11R11_UFloat,

    /// <summary>Depth that shaders can compare with, for shadow maps.</summary>
    Shadowmap = GraphicsFormat.D16_UNorm,
}
