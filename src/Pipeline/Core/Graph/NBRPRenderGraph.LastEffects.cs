using Engine.Rendering;

namespace NimbraRenderer;

// The output of the last effects to the camera's target.
public partial class NBRPRenderGraph
{
    /// <summary>
    /// Gets whether an active feature writes to the camera's target itself, so that the final blit is not needed.
    /// </summary>
    internal bool HasBackBufferWriter
    {
        get
        {
            foreach (INBRPRenderFeature feature in ActiveRenderFeatures)
                if (feature.WritesBackBuffer)
                    return true;
            return false;
        }
    }

    /// <summary>Gets whether any pass that has been set up so far writes to the camera's target.</summary>
    internal bool IsBackBufferWritten => BackBuffer.WritePasses.Count > 0;

    ResourceProxy BackBuffer => Resources.GetHandle(RTNameConst.BackBuffer, ResourceType.Texture);

    /// <summary>
    /// Gets whether the final blit upscales the frame. In this case, effects run at the lower resolution, which is cheaper.
    /// </summary>
    bool IsUpscaled => FrameData.cameraData.renderScale < 1f && HasRenderPass(RenderPassNameConst.FinalBlitPass);

    /// <summary>
    /// Returns the texture to which a full-screen effect draws. Call this in the set-up function. The last effect of the frame
    /// draws to the stored background if the frame can be stored. Otherwise, it draws directly to the camera's target, unless
    /// the final blit upscales the frame. All other effects get a new texture with the given name.
    /// </summary>
    public ResourceProxy CreateEffectOutput(string name, NBRPRenderPass pass)
    {
        bool isLast = IsLastEffect(pass);
        if (isLast && CanStoreBackground)
            return StaticBackgroundBuffer!;
        if (isLast && !IsUpscaled)
            return BackBuffer;
        TextureDesc desc = GetDescription();
        // After the last effect, the colors are in display range and need no format with a higher range.
        if (isLast)
            desc.colorFormat = (FrameData.cameraData.targetTexture ?? Device.Screen).graphicsFormat;
        return CreateTexture(name, desc, canAsPred: true);
    }

    bool IsLastEffect(NBRPRenderPass pass)
    {
        bool isLast = !HasBackBufferWriter;
        for (int i = pass.Index + 1; i < RenderPasses.Count && isLast; i++)
            isLast = RenderPasses[i].InjectPoint >= (int)InjectPoint.RenderFinalBlit;
        return isLast;
    }
}
