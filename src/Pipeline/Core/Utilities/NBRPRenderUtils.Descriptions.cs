using Engine;

namespace NimbraRenderer;

// Texture descriptions and formats.
public static partial class NBRPRenderUtils
{
    /// <summary>Returns the description of a color texture with the size of the camera's frame, multiplied by a factor.</summary>
    /// <param name="format">The color format. None selects the format of the camera's frame.</param>
    public static TextureDesc GetDescription(CameraData cameraData, GraphicsFormat format, float scale)
    {
        TextureDesc desc = cameraData.targetDesc;
        if (format != GraphicsFormat.None)
            desc.colorFormat = format;
        desc.depthBufferBits = DepthBits.None;
        desc.scale *= scale;
        desc.msaaSamples = 1;
        return desc;
    }

    /// <summary>Returns the description of a depth texture with the size of the camera's frame, multiplied by a factor.</summary>
    public static TextureDesc GetDepthDescription(CameraData cameraData, DepthBits bits, float scale)
    {
        TextureDesc desc = cameraData.targetDesc;
        desc.colorFormat = GraphicsFormat.None;
        desc.depthBufferBits = bits;
        desc.filterMode = FilterMode.Point;
        desc.dimension = TextureDimension.Tex2D;
        desc.scale *= scale;
        desc.msaaSamples = 1;
        return desc;
    }

    /// <summary>Returns the description of a color lookup table, which is stored as a horizontal strip of squares.</summary>
    public static TextureDesc GetColorGradingDescription(int lutSize, bool hdr) =>
        new(lutSize * lutSize, lutSize)
        {
            colorFormat =
                !hdr ? GraphicsFormat.R8G8B8A8_UNorm
                : CanBlend(GraphicsFormat.R16G16B16A16_SFloat) ? GraphicsFormat.R16G16B16A16_SFloat
                : CanBlend(GraphicsFormat.B10G11R11_UFloat) ? GraphicsFormat.B10G11R11_UFloat
                : GraphicsFormat.R8G8B8A8_UNorm,
        };

    /// <summary>
    /// Returns the color format for a camera's frame. A camera that renders to a texture without post effects uses the format
    /// of the texture. All others, and scene view cameras, use an HDR format, unless the configuration disables HDR.
    /// </summary>
    public static GraphicsFormat MakeRenderTextureGraphicsFormat(NBRPRenderConfig config, Camera camera, bool hasPostEffects)
    {
        if (!hasPostEffects && camera.targetTexture.Exists() && camera.cameraType != CameraType.SceneView)
            return camera.targetTexture.graphicsFormat;
        if (!config.m_UseHdrInternalRT)
            return DeviceInfo.defaultLdrFormat;
        GraphicsFormat format =
            config.m_RenderFormat == NBRPRenderTargetFormat.R11G11B10
                ? GraphicsFormat.B10G11R11_UFloat
                : GraphicsFormat.R16G16B16A16_SFloat;
        return CanBlend(format) ? format : DeviceInfo.defaultHdrFormat;
    }

    public static bool SupportLightLayers(NBRPRenderConfig config) =>
        config.m_EnableLightLayer && !(config.m_RenderPath == NBRPRenderPath.Defer && DeviceUtils.IsGLES3());

    static bool CanBlend(GraphicsFormat format) => DeviceInfo.SupportsFormat(format, FormatUsage.Blend);
}
