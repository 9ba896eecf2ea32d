using Engine.Rendering;

namespace NimbraRenderer;

// The way of the finished picture to the camera's target.
public partial class NBRPRenderGraph
{
    /// <summary>A feature of this frame brings the picture to the camera's target, so that the final blit need not.</summary>
    internal bool HasFeatureForBackBuffer
    {
        get
        {
            foreach (INBRPRenderFeature feature in ActiveRenderFeatures)
                if (feature.WritesBackBuffer)
                    return true;
            return false;
        }
    }

    /// <summary>Some pass draws to the camera's target, of those that have been set up.</summary>
    internal bool IsBackBufferWritten => BackBuffer.WritePasses.Count > 0;

    ResourceProxy BackBuffer => Resources.GetHandle(RTNameConst.BackBuffer, ResourceType.Texture);

    /// <summary>The picture is smaller than the target. It gets its look at its own size, which costs less, and then the final blit
    /// enlarges it.</summary>
    bool IsEnlarged => FrameData.cameraData.renderScale < 1f && HasRenderPass(RenderPassNameConst.FinalBlitPass);

    /// <summary>
    /// For set-up functions: what an effect on the whole picture draws to. That is the camera's target, which saves a copy, or the stored
    /// background, unless later passes go on with the picture; for them it is a texture of the given name.
    /// </summary>
    public ResourceProxy CreateOutputOfEffect(string name, NBRPRenderPass pass)
    {
        bool isLast = IsLastEffect(pass);
        if (isLast && CanStoreBackground)
            return StaticBackgroundBuffer!;
        if (isLast && !IsEnlarged)
            return BackBuffer;
        TextureDesc desc = GetDescription();
        // What has the colours of the display needs no more room than there.
        if (isLast)
            desc.colorFormat = (FrameData.cameraData.targetTexture ?? Device.Screen).graphicsFormat;
        return CreateTexture(name, desc, canAsPred: true);
    }

    bool IsLastEffect(NBRPRenderPass pass)
    {
        bool isLast = !HasFeatureForBackBuffer;
        for (int i = pass.Index + 1; i < RenderPasses.Count && isLast; i++)
            isLast = RenderPasses[i].InjectPoint >= (int)InjectPoint.RenderFinalBlit;
        return isLast;
    }
}
