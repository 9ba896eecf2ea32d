using Engine;

namespace NimbraRenderer;

// Textures that follow the size of the camera's target.
public static partial class NBRPRenderUtils
{
    /// <param name="format">None keeps the format of the target.</param>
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
}
