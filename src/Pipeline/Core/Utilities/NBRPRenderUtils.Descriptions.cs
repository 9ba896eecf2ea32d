using Engine;

namespace NimbraRenderer;

// Descriptions and formats of textures.
public static partial class NBRPRenderUtils
{
    /// <summary>A colour texture that follows the size of the camera's picture.</summary>
    /// <param name="format">None keeps the format of the picture.</param>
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

    /// <summary>A depth texture that follows the size of the camera's picture.</summary>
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

    /// <summary>A strip of squares that holds a table of colours.</summary>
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
    /// What a camera's picture is kept in: with light beyond the range of the screen, unless it is meant for a texture as it is.
    /// </summary>
    public static GraphicsFormat MakeRenderTextureGraphicsFormat(NBRPRenderConfig config, Camera camera, bool hasPostEffects)
    {
        if (!hasPostEffects && camera.targetTexture.Exists() && camera.cameraType != CameraType.SceneView)
            return camera.targetTexture.graphicsFormat;
        if (!config.m_UseHdrInternalRT)
            return DeviceInfo.defaultLdrFormat;
        GraphicsFormat wanted =
            config.m_RenderFormat == NBRPRenderTargetFormat.R11G11B10
                ? GraphicsFormat.B10G11R11_UFloat
                : GraphicsFormat.R16G16B16A16_SFloat;
        return CanBlend(wanted) ? wanted : DeviceInfo.defaultHdrFormat;
    }

    public static bool SupportLightLayers(NBRPRenderConfig config) =>
        config.m_EnableLightLayer && !(config.m_RenderPath == NBRPRenderPath.Defer && DeviceUtils.IsGLES3());

    static bool CanBlend(GraphicsFormat format) => DeviceInfo.SupportsFormat(format, FormatUsage.Blend);
}
