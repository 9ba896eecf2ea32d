using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Renders the cameras that draw into the frame of another camera. They run after the effects that need the scene's depth or
/// earlier frames, and before the effects that change the colors of the whole frame.
/// </summary>
static class SharedFrameCameras
{
    const string PassName = "AddedCameras";
    const int BeforeBloomPoint = (int)PostEffectInjectPoint.RenderBloom - 100;

    public static void AddRenderPass(NBRPRenderGraph graph)
    {
        if (graph.FrameData.sharedFrame.HasOtherCameras)
            graph.AddRenderPass<Data>(PassName, BeforeBloomPoint, SetUp, Render);
    }

    static void SetUp(PassSetUpContext ctx, ref Data data)
    {
        data.Color = ctx.pass.OutputTexture(RTNameConst.PrePassOut, NBRPTextureUsage.Uniform);
        data.Depth = ctx.pass.OutputTexture(RTNameConst.DepthBuffer, NBRPTextureUsage.Uniform);
    }

    static void Render(PassRenderContext ctx, ref Data data)
    {
        // A stored background must not contain the output of the other cameras, which draw over it in each frame.
        if (ctx.graph.StoredBackground is null)
            RenderCameras(ctx, ctx.pass.GetGraphicIdentier(data.Color), ctx.pass.GetGraphicIdentier(data.Depth));
    }

    /// <summary>Renders the other cameras over the stored background, which has already been drawn to the target.</summary>
    public static void RenderOverBackground(PassRenderContext ctx) =>
        RenderCameras(ctx, RenderTargetId.None, RenderTargetId.None);

    static void RenderCameras(PassRenderContext ctx, RenderTargetId color, RenderTargetId depth)
    {
        NBRPRenderingData frame = ctx.graph.FrameData;
        frame.sharedFrame.RenderOtherCameras(ctx.context, color, depth, frame.cameraData.targetDesc);
        // Restore the state of this camera for the following passes.
        NimbraRenderPipeline.UpdateVolumeFramework(frame.cameraData.camera);
        RenderFeatureRenderPrepare.SetShaderParameters(ctx);
    }

    struct Data
    {
        public ResourceProxy Color;
        public ResourceProxy Depth;
    }
}
