/*
 * Decides in each frame whether the lamps need a shadow map and, if so, adds the pass that draws
 * it. AddRenderPasses runs Setup first, because SetUp and Render rely on the texture size and
 * tiles that it leaves in the static AdditionalLightShadow.
 */
using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Draws the shadow map of the spot and point lights.</summary>
[ScriptApi]
public sealed class RenderFeatureAdditionalLightShadow : INBRPRenderFeature
{
    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context)
    {
        // Setup resets the parameters of the lights even when it returns false, so none keeps a
        // tile from an earlier frame.
        AdditionalLightShadow.isCreate = AdditionalLightShadow.Setup(graph.FrameData);
        if (AdditionalLightShadow.isCreate)
            graph.AddRenderPass<DummyData>(
                RenderPassNameConst.AdditionalLightShadowPass,
                InjectPoint.RenderAdditionalShadow,
                SetUp,
                Render
            );
    }

    static void SetUp(PassSetUpContext ctx, ref DummyData data)
    {
        TextureDesc desc = NBRPShadowUtils.GetShadowMapDesc(
            AdditionalLightShadow.renderTargetWidth,
            AdditionalLightShadow.renderTargetHeight,
            AdditionalLightShadow.k_ShadowmapBufferBits
        );
        ResourceProxy map = ctx.graph.CreateTexture(RTNameConst.AdditionalLightShadowMap, desc);
        // No clearing is requested here, because Render clears the target itself.
        ctx.pass.OutputTextureAsColor(map, ClearFlags.None, Color.red);
    }

    static void Render(PassRenderContext ctx, ref DummyData data)
    {
        ctx.cmd.ClearTargets(depth: true, color: true, Color.red);
        AdditionalLightShadow.RenderAdditionalShadowmapAtlas(ctx, LayerMask.All);
        AdditionalLightShadow.SetupAdditionalLightsShadowReceiverConstants(ctx.cmd, ctx.graph.FrameData);
        CameraData camera = ctx.graph.FrameData.cameraData;
        // RenderShadowSlice leaves the view of its tile set, so the camera's view is put back for
        // later drawing.
        ctx.cmd.SetViewProjection(camera.ViewMatrix, camera.ProjectionMatrix);
    }
}
