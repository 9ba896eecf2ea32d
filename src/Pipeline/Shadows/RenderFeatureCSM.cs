using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Draws the shadow map of the main light, and one of transparent casters for passes that ask for it.</summary>
[ScriptApi]
public sealed class RenderFeatureCSM : INBRPRenderFeature
{
    static readonly SetUpFunc<DummyData> setUp = static (ctx, ref _) =>
    {
        CreateMap(ctx, RTNameConst.MainLightShadowMap);
        MainLightCSM.isCreate = true;
    };

    static readonly RenderFunc<DummyData> render = static (ctx, ref _) => Draw(ctx, LayerMask.All);

    static readonly SetUpFunc<DummyData> setUpTransparent = static (ctx, ref _) =>
        CreateMap(ctx, RTNameConst.MainLightTransparentShadowMap);

    readonly RenderFunc<DummyData> renderTransparent;

    /// <summary>The layers that the map of transparent casters shows.</summary>
    public LayerMask m_TransLayerMask;

    public RenderFeatureCSM() => renderTransparent = (ctx, ref _) => Draw(ctx, m_TransLayerMask);

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context)
    {
        MainLightCSM.isCreate = false;
        if (!MainLightCSM.InitFeature(graph))
            return;
        using (var builder = graph.AddRenderPass<DummyData>(RenderPassNameConst.MainLightCSMPass, InjectPoint.RenderShadow))
        {
            builder.SetSetUpFunc(setUp);
            builder.SetRenderFunc(render);
        }
        using (
            var builder = graph.AddRenderPass<DummyData>(RenderPassNameConst.TransparentShadowPass, InjectPoint.RenderTransShadow)
        )
        {
            builder.SetSetUpFunc(setUpTransparent);
            builder.SetRenderFunc(renderTransparent);
        }
    }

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
