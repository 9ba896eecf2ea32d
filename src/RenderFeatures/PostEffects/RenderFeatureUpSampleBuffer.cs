/*
 * Draws the picture with m_Mat on a full-screen mesh when the configured UI scale is above 1.
 * SetUp binds the source and takes the first target that applies: the static background buffer, a
 * texture in between if the sRGB conversion feature is active, or else the back buffer. Render
 * relies on these bindings and on IsActive having checked the material.
 */
using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Upscales the finished frame to the size of the target if the UI has a higher resolution than the scene.</summary>
[ScriptApi]
public sealed class RenderFeatureUpSampleBuffer : INBRPRenderFeaturePostEffect
{
    public const string UpSampleOutputTex = "UpSampleOutputTex";
    public const string passName = "UpSampleBuffer";

    readonly RenderFunc<DummyData> render;

    /// <summary>The material that draws "_SourceTex" on a quad.</summary>
    public Material? m_Mat;

    public RenderFeatureUpSampleBuffer() => render = Render;

    public override bool WritesBackBuffer => true;

    /// <summary>
    /// The margin avoids an extra pass for a negligible difference: 1.005 stays inactive, 1.25 is
    /// upscaled.
    /// </summary>
    public override bool IsActive(NBRPRenderGraph graph) =>
        base.IsActive(graph) && graph.Config.m_RenderUIScale - 1f > 0.01f && m_Mat.Exists();

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) =>
        graph.AddRenderPass(passName, InjectPoint.RenderUpSampleBuffer, SetUp, render);

    static void SetUp(PassSetUpContext ctx, ref DummyData data)
    {
        ctx.pass.InputTexture(RTNameConst.PrePassOut, InputIDConst.SourceTexture);
        if (ctx.graph.CanStoreBackground)
            ctx.pass.OutputTexture(RTNameConst.StaticBackgroundBuffer, NBRPTextureUsage.ColorBuffer);
        else if (ctx.graph.HasActiveRenderFeature<RenderFeatureSrgbConvertBlit>())
            ctx.pass.OutputTexture(
                ctx.graph.CreateTexture(UpSampleOutputTex, ctx.graph.GetDescription(), canAsPred: true),
                NBRPTextureUsage.ColorBuffer
            );
        else
            ctx.pass.OutputTexture(RTNameConst.BackBuffer, NBRPTextureUsage.ColorBuffer);
    }

    void Render(PassRenderContext ctx, ref DummyData data)
    {
        // With identity matrices the mesh is not moved by the camera. RestoreView has to follow,
        // or later draws would inherit them.
        ctx.cmd.SetViewProjection(Matrix4x4.identity, Matrix4x4.identity);
        ctx.cmd.DrawMesh(NBRPDrawUtils.FullscreenBlitMesh, Matrix4x4.identity, m_Mat!);
        ctx.RestoreView();
    }
}
