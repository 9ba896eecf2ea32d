/*
 * Adds the passes that draw the main light's cascades, in one of two modes. In the cached mode,
 * UpdateCache compares this frame's inputs with those of the previous frame, and the
 * ShadowMapPasses object then reuses the stored map or redraws. In the alternating mode, a static
 * pass updates a persistent map, a moving pass copies its far tiles and draws on top, and a pass
 * at the final blit prepares the next frame. Both modes use the same texture names.
 */
using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Draws the shadow map of the main light, and a shadow map of transparent objects for passes that request it.</summary>
[ScriptApi]
public sealed class RenderFeatureCSM : INBRPRenderFeature
{
    /// <summary>
    /// Can be shared by all instances because it holds only names and functions: the cache comes
    /// from the current frame's data, and the size is read at set-up.
    /// </summary>
    static readonly ShadowMapPasses passes = new(
        RTNameConst.MainLightShadowMap,
        RTNameConst.MainLightCacheShadowMap,
        static frame => frame.shadowData.mainLightCache,
        static () => (MainLightCSM.renderTargetWidth, MainLightCSM.renderTargetHeight),
        MainLightCSM.RenderMainLightCascadeShadowmap
    );

    readonly RenderFunc<DummyData> renderTransparent;

    /// <summary>
    /// Whether only the nearest cascade is drawn in each frame and the others are updated alternately, which is much faster.
    /// </summary>
    public bool m_FarInTurn;

    /// <summary>The layers whose objects are drawn to the shadow map of transparent objects.</summary>
    public LayerMask m_TransLayerMask;

    public RenderFeatureCSM() => renderTransparent = RenderTransparent;

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context)
    {
        // If this is false, not even the transparent pass is added.
        // RenderFeatureTransparentShadowColor depends on this too, as it looks for
        // MainLightCSMPass.
        MainLightCSM.isCreate = MainLightCSM.InitFeature(graph);
        if (!MainLightCSM.isCreate)
            return;
        if (m_FarInTurn)
            AddAlternatingMap(graph);
        else
            AddCachedMap(graph);
        graph.AddRenderPass(
            RenderPassNameConst.TransparentShadowPass,
            InjectPoint.RenderTransShadow,
            SetUpTransparent,
            renderTransparent
        );
    }

    static void AddCachedMap(NBRPRenderGraph graph)
    {
        // Must come first, because AddRenderPasses reads CachedLayers and IsDrawn to decide on the
        // cache pass. After a change, frame 1 draws everything directly, frame 2 matches frame 1
        // and fills the stored map, and frame 3 only copies it and draws the remaining layers.
        UpdateCache(graph);
        passes.AddRenderPasses(
            graph,
            RenderPassNameConst.MainLightCSMCachePass,
            InjectPoint.RenderShadowCache,
            RenderPassNameConst.MainLightCSMPass,
            InjectPoint.RenderShadow
        );
    }

    static void AddAlternatingMap(NBRPRenderGraph graph)
    {
        graph.AddRenderPass<StaticData>(
            RenderPassNameConst.MainLightCSMCachePass,
            InjectPoint.RenderShadowCache,
            SetUpStatic,
            RenderStatic
        );
        graph.AddRenderPass<MovingData>(
            RenderPassNameConst.MainLightCSMPass,
            InjectPoint.RenderShadow,
            SetUpMoving,
            RenderMoving
        );
        // With software rendering, the main thread would otherwise only wait for the frame that the final blit reads.
        graph.AddRenderPass<DummyData>("MainLightCSMAhead", InjectPoint.RenderFinalBlit, SetUpNextFrame, RenderNextFrame);
    }

    static void SetUpStatic(PassSetUpContext ctx, ref StaticData data)
    {
        ResourceProxy map = ctx.graph.CreatePersistentTexture(RTNameConst.MainLightCacheShadowMap, DescribeMap(), out data.IsNew);
        // The old contents are loaded because a frame draws only some cascades, and the tiles of
        // the others must survive from earlier frames.
        ctx.pass.OutputTextureAsColor(map, LoadStoreActionType.LoadLoad, LoadStoreActionType.StoreStore);
    }

    static void RenderStatic(PassRenderContext ctx, ref StaticData data)
    {
        NBRPRenderingData frame = ctx.graph.FrameData;
        Light mainLight = frame.lightData.visibleLights[frame.lightData.mainLightIndex].light!;
        // Choose the cascades here, not in the set-up function, because the terrain may have changed its shape in this frame.
        frame.shadowData.alternatingCascades.SelectCascades(MainLightCSM.Cascades, mainLight, data.IsNew);
        MainLightCSM.RenderAlternating(ctx, onlyMoving: false);
        ctx.RestoreView();
    }

    static void SetUpNextFrame(PassSetUpContext ctx, ref DummyData data) =>
        ctx.pass.OutputTextureAsColor(
            ctx.graph.CreatePersistentTexture(RTNameConst.MainLightCacheShadowMap, DescribeMap(), out _),
            LoadStoreActionType.LoadLoad,
            LoadStoreActionType.StoreStore
        );

    static void RenderNextFrame(PassRenderContext ctx, ref DummyData data)
    {
        // Advance the selection before drawing, so that the work goes to the next frame's
        // cascades, in the same persistent map that the static pass loads.
        ctx.graph.FrameData.shadowData.alternatingCascades.SelectForNextFrame();
        MainLightCSM.RenderAlternating(ctx, onlyMoving: false);
        ctx.RestoreView();
    }

    static void SetUpMoving(PassSetUpContext ctx, ref MovingData data)
    {
        data.StaticMap = ctx.pass.InputTexture(RTNameConst.MainLightCacheShadowMap);
        data.Map = ctx.graph.CreateTexture(RTNameConst.MainLightShadowMap, DescribeMap());
        ctx.pass.OutputTextureAsColor(data.Map, LoadStoreActionType.LoadDontCare, LoadStoreActionType.StoreStore);
    }

    static void RenderMoving(PassRenderContext ctx, ref MovingData data)
    {
        RenderTargetId staticMap = ctx.pass.GetGraphicIdentier(data.StaticMap);
        RenderTargetId map = ctx.pass.GetGraphicIdentier(data.Map);
        ReadOnlySpan<ShadowSliceData> cascades = ctx.graph.FrameData.shadowData.alternatingCascades.Cascades;
        // Start at 1: the tile of cascade 0 is not taken from the static map, and LoadDontCare
        // leaves it undefined until the RenderAlternating call below. Offsets are equal in both
        // maps, so a tile of 512 texels at (512, 0) lands at (512, 0).
        for (int i = 1; i < cascades.Length; i++)
        {
            var (x, y, size) = (cascades[i].offsetX, cascades[i].offsetY, cascades[i].resolution);
            ctx.cmd.CopyTexture(staticMap, 0, 0, x, y, size, size, map, 0, 0, x, y);
        }
        MainLightCSM.RenderAlternating(ctx, onlyMoving: true);
        ctx.RestoreView();
    }

    /// <summary>
    /// The static and moving maps must share one size and format, because RenderMoving copies tiles
    /// between them at unchanged offsets.
    /// </summary>
    static TextureDesc DescribeMap() =>
        NBRPShadowUtils.GetShadowMapDesc(
            MainLightCSM.renderTargetWidth,
            MainLightCSM.renderTargetHeight,
            MainLightCSM.k_ShadowmapBufferBits
        );

    /// <summary>Checks whether the shadows of static objects have changed since the previous frame.</summary>
    static void UpdateCache(NBRPRenderGraph graph)
    {
        NBRPRenderingData frame = graph.FrameData;
        ShadowCache cache = frame.shadowData.mainLightCache;
        // Without an active RenderFeatureCSMCache, the mask is empty, so End leaves CachedLayers
        // at zero and each frame redraws all layers.
        cache.Begin(frame, graph.GetActiveRenderFeature<RenderFeatureCSMCache>()?.m_layerMask ?? default);
        foreach (ref readonly ShadowSliceData slice in MainLightCSM.shadowSliceData.AsSpan())
            cache.Add(slice);
        cache.Add(frame, frame.lightData.mainLightIndex);
        // Casters whose shadows are outside the view are not drawn, so the view is part of the comparison.
        cache.Add(frame.cameraData.ViewMatrix);
        // Use the matrix without jitter: an offset that varies between frames would make the
        // comparison fail even for a still camera.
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
        // False includes the casters that listeners draw in each frame; they are left out only for
        // a stored map.
        MainLightCSM.RenderMainLightCascadeShadowmap(ctx, m_TransLayerMask, isStored: false);
        ctx.RestoreView();
    }

    struct StaticData
    {
        public bool IsNew;
    }

    struct MovingData
    {
        public ResourceProxy StaticMap;
        public ResourceProxy Map;
    }
}
