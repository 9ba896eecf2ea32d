using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Draws the shadow map of the main light, and one of transparent casters for passes that ask for it.</summary>
[ScriptApi]
public sealed class RenderFeatureCSM : INBRPRenderFeature
{
    readonly RenderFunc<DummyData> renderTransparent;

    /// <summary>The layers that the map of transparent casters shows.</summary>
    public LayerMask m_TransLayerMask;

    public RenderFeatureCSM() => renderTransparent = RenderTransparent;

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context)
    {
        MainLightCSM.isCreate = false;
        if (!MainLightCSM.InitFeature(graph))
            return;
        graph.AddRenderPass<DummyData>(RenderPassNameConst.MainLightCSMPass, InjectPoint.RenderShadow, SetUp, Render);
        graph.AddRenderPass(
            RenderPassNameConst.TransparentShadowPass,
            InjectPoint.RenderTransShadow,
            SetUpTransparent,
            renderTransparent
        );
    }

    static void SetUp(PassSetUpContext ctx, ref DummyData data)
    {
        CreateMap(ctx, RTNameConst.MainLightShadowMap);
        MainLightCSM.isCreate = true;
    }

    static void Render(PassRenderContext ctx, ref DummyData data) => Draw(ctx, LayerMask.All);

    static void SetUpTransparent(PassSetUpContext ctx, ref DummyData data) =>
        CreateMap(ctx, RTNameConst.MainLightTransparentShadowMap);

    void RenderTransparent(PassRenderContext ctx, ref DummyData data) => Draw(ctx, m_TransLayerMask);

    static void CreateMap(PassSetUpContext ctx, string name)
    {
        TextureDesc desc = NBRPShadowUtils.GetShadowMapDesc(
            MainLightCSM.renderTargetWidth,
            MainLightCSM.renderTargetHeight,
            MainLightCSM.k_ShadowmapBufferBits
        );
        ctx.pass.OutputTextureAsColor(ctx.graph.CreateTexture(name, desc), ClearFlags.None, Color.red);
    }

    static void Draw(PassRenderContext ctx, LayerMask layers)
    {
        ctx.cmd.ClearTargets(depth: true, color: true, Color.red);
        MainLightCSM.RenderMainLightCascadeShadowmap(ctx, layers);
        CameraData camera = ctx.graph.FrameData.cameraData;
        ctx.cmd.SetViewProjection(camera.ViewMatrix, camera.ProjectionMatrix);
    }
}
