using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Draws the shadow map of the main light, and one of transparent casters for passes that ask for it.</summary>
[ScriptApi]
public sealed class RenderFeatureCSM : INBRPRenderFeature
{
    static readonly ShadowMapPasses passes = new(
        RTNameConst.MainLightShadowMap,
        RTNameConst.MainLightCacheShadowMap,
        static frame => frame.shadowData.mainLightCache,
        static () => (MainLightCSM.renderTargetWidth, MainLightCSM.renderTargetHeight),
        MainLightCSM.RenderMainLightCascadeShadowmap
    );

    static readonly RenderFunc<DummyData> renderInTurn = static (ctx, ref _) =>
    {
        MainLightCSM.RenderInTurn(ctx);
        ctx.RestoreView();
    };

    readonly RenderFunc<DummyData> renderTransparent;

    /// <summary>Draws the nearest cascade in every frame and the others one after the other, which costs much less.</summary>
    public bool m_FarInTurn;

    /// <summary>The layers that the map of transparent casters shows.</summary>
    public LayerMask m_TransLayerMask;

    public RenderFeatureCSM() => renderTransparent = RenderTransparent;

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context)
    {
        MainLightCSM.isCreate = MainLightCSM.InitFeature(graph);
        if (!MainLightCSM.isCreate)
            return;
        if (m_FarInTurn)
            graph.AddRenderPass(RenderPassNameConst.MainLightCSMPass, InjectPoint.RenderShadow, SetUpInTurn, renderInTurn);
        else
            AddWholeMap(graph);
        graph.AddRenderPass(
            RenderPassNameConst.TransparentShadowPass,
            InjectPoint.RenderTransShadow,
            SetUpTransparent,
            renderTransparent
        );
    }

    static void AddWholeMap(NBRPRenderGraph graph)
    {
        Compare(graph);
        passes.Add(
            graph,
            RenderPassNameConst.MainLightCSMCachePass,
            InjectPoint.RenderShadowCache,
            RenderPassNameConst.MainLightCSMPass,
            InjectPoint.RenderShadow
        );
    }

    static void SetUpInTurn(PassSetUpContext ctx, ref DummyData data)
    {
        ResourceProxy map = ctx.graph.CreateLastingTexture(RTNameConst.MainLightShadowMap, DescribeMap(), out bool isNew);
        ctx.pass.OutputTextureAsColor(map, LoadStoreActionType.LoadLoad, LoadStoreActionType.StoreStore);
        ctx.graph.FrameData.shadowData.cascadesInTurn.Choose(MainLightCSM.Cascades, isNew);
    }

    static TextureDesc DescribeMap() =>
        NBRPShadowUtils.GetShadowMapDesc(
            MainLightCSM.renderTargetWidth,
            MainLightCSM.renderTargetHeight,
            MainLightCSM.k_ShadowmapBufferBits
        );

    /// <summary>Finds out whether the shadows of what stands still are as they were.</summary>
    static void Compare(NBRPRenderGraph graph)
    {
        NBRPRenderingData frame = graph.FrameData;
        ShadowCache cache = frame.shadowData.mainLightCache;
        cache.Begin(frame, graph.GetActiveRenderFeature<RenderFeatureCSMCache>()?.m_layerMask ?? default);
        foreach (ref readonly ShadowSliceData slice in MainLightCSM.shadowSliceData.AsSpan())
            cache.Add(slice);
        cache.Add(frame, frame.lightData.mainLightIndex);
        // Casters whose shadows the camera does not see are left out.
        cache.Add(frame.cameraData.ViewMatrix);
        cache.Add(frame.cameraData.NoJitterProjectMatrix);
        cache.End();
    }

    static void SetUpTransparent(PassSetUpContext ctx, ref DummyData data)
    {
        ResourceProxy map = ctx.graph.CreateTexture(RTNameConst.MainLightTransparentShadowMap, DescribeMap());
        ctx.pass.OutputTextureAsColor(map, ClearFlags.None, Color.red);
    }

    void RenderTransparent(PassRenderContext ctx, ref DummyData data)
    {
        ctx.cmd.ClearTargets(depth: true, color: true, Color.red);
        MainLightCSM.RenderMainLightCascadeShadowmap(ctx, m_TransLayerMask, isKept: false);
        ctx.RestoreView();
    }
}
