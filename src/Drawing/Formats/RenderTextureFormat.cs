namespace Engine;

/// <summary>
/// The short list of what render textures are made of, under the numbers of <see cref="GraphicsFormat"/>: whoever passes on a plain
/// number, as scripts do, gets the same texture by either name. The plain 32-bit ones hold colours as they are seen, all others hold
/// what shaders write.
/// </summary>
[ScriptApi]
public enum RenderTextureFormat
{
    /// <summary>Depth alone, of the bits that the texture is asked for with.</summary>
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

    /// <summary>Depth that shaders compare with.</summary>
    Shadowmap = GraphicsFormat.D16_UNorm,
}
