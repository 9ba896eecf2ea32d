using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Lets the cameras that add to this camera's picture draw on it: after the effects that work with the depth of the scene or with
/// earlier frames, and before those that give the whole picture its look.
/// </summary>
static class AddedCameras
{
    const string PassName = "AddedCameras";
    const int BeforeBloom = (int)PostEffectInjectPoint.RenderBloom - 100;

    public static void AddRenderPass(NBRPRenderGraph graph)
    {
        if (graph.FrameData.picture.HasOthers)
            graph.AddRenderPass<Data>(PassName, BeforeBloom, SetUp, Render);
    }

    static void SetUp(PassSetUpContext ctx, ref Data data)
    {
        data.Color = ctx.pass.OutputTexture(RTNameConst.PrePassOut, NBRPTextureUsage.Uniform);
        data.Depth = ctx.pass.OutputTexture(RTNameConst.DepthBuffer, NBRPTextureUsage.Uniform);
    }

    static void Render(PassRenderContext ctx, ref Data data)
    {
        // A picture that is kept is only this camera's: the others draw over it in every frame.
        if (ctx.graph.StoredBackground is null)
            Draw(ctx, ctx.pass.GetGraphicIdentier(data.Color), ctx.pass.GetGraphicIdentier(data.Depth));
    }

    /// <summary>Lets them draw over the finished picture.</summary>
    public static void DrawOnTarget(PassRenderContext ctx) => Draw(ctx, RenderTargetId.None, RenderTargetId.None);

    static void Draw(PassRenderContext ctx, RenderTargetId color, RenderTargetId depth)
    {
        NBRPRenderingData frame = ctx.graph.FrameData;
        frame.picture.LetOthersDraw(ctx.context, color, depth, frame.cameraData.targetDesc);
        // The passes that follow are this camera's again.
        NimbraRenderPipeline.UpdateVolumeFramework(frame.cameraData.camera);
        RenderFeatureRenderPrepare.TellShaders(ctx);
    }

    struct Data
    {
        public ResourceProxy Color;
        public ResourceProxy Depth;
    }
}
