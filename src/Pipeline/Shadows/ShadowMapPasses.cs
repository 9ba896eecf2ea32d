using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// The two passes of a shadow map with caching: one draws static objects to the stored shadow map when it is created, the other
/// draws everything else.
/// </summary>
sealed class ShadowMapPasses
{
    readonly string mapName;
    readonly string cacheName;
    readonly Func<NBRPRenderingData, ShadowCache> getCache;
    readonly Func<(int, int)> getSize;
    readonly Action<PassRenderContext, LayerMask, bool> draw;
    readonly SetUpFunc<Data> setUpCache;
    readonly RenderFunc<Data> renderCache;
    readonly SetUpFunc<Data> setUp;
    readonly RenderFunc<Data> render;

    /// <param name="getSize">Returns the size of the shadow map in this frame.</param>
    /// <param name="draw">
    /// Draws the shadow casters on the given layers. If the last argument is true, casters that listeners draw in each frame are
    /// excluded.
    /// </param>
    public ShadowMapPasses(
        string mapName,
        string cacheName,
        Func<NBRPRenderingData, ShadowCache> getCache,
        Func<(int, int)> getSize,
        Action<PassRenderContext, LayerMask, bool> draw
    )
    {
        (this.mapName, this.cacheName, this.getCache, this.getSize, this.draw) = (mapName, cacheName, getCache, getSize, draw);
        (setUpCache, renderCache, setUp, render) = (SetUpCache, RenderCache, SetUp, Render);
    }

    public void AddRenderPasses(NBRPRenderGraph graph, string cachePass, InjectPoint cachePoint, string pass, InjectPoint point)
    {
        ShadowCache cache = getCache(graph.FrameData);
        if (cache.CachedLayers.value != 0 && !cache.IsDrawn)
            graph.AddRenderPass(cachePass, cachePoint, setUpCache, renderCache);
        graph.AddRenderPass(pass, point, setUp, render);
    }

    void SetUpCache(PassSetUpContext ctx, ref Data data) =>
        ctx.pass.OutputTextureAsColor(CreateMap(ctx, cacheName, true), ClearFlags.None, Color.red);

    void RenderCache(PassRenderContext ctx, ref Data data)
    {
        ShadowCache cache = getCache(ctx.graph.FrameData);
        long missingBefore = ctx.context.MissingDraws;
        ctx.cmd.ClearTargets(depth: true, color: true, Color.red);
        draw(ctx, cache.CachedLayers, true);
        if (ctx.context.MissingDraws == missingBefore)
            cache.MarkDrawn();
        ctx.RestoreView();
    }

    void SetUp(PassSetUpContext ctx, ref Data data)
    {
        data.Map = CreateMap(ctx, mapName, false);
        ctx.pass.OutputTextureAsColor(data.Map, ClearFlags.None, Color.red);
        data.CachedMap = getCache(ctx.graph.FrameData).CachedLayers.value != 0 ? CreateMap(ctx, cacheName, true) : null;
        if (data.CachedMap is not null)
            ctx.pass.InputTexture(data.CachedMap, InputIDConst.None);
    }

    void Render(PassRenderContext ctx, ref Data data)
    {
        if (data.CachedMap is null)
            ctx.cmd.ClearTargets(depth: true, color: true, Color.red);
        else
            ctx.cmd.CopyTexture(ctx.pass.GetGraphicIdentier(data.CachedMap), ctx.pass.GetGraphicIdentier(data.Map));
        draw(ctx, ~getCache(ctx.graph.FrameData).CachedLayers.value, false);
        ctx.RestoreView();
    }

    ResourceProxy CreateMap(PassSetUpContext ctx, string name, bool isPersistent)
    {
        var (width, height) = getSize();
        return ctx.graph.CreateTexture(
            name,
            NBRPShadowUtils.GetShadowMapDesc(width, height, MainLightCSM.k_ShadowmapBufferBits),
            global: isPersistent
        );
    }

    struct Data
    {
        public ResourceProxy Map;
        public ResourceProxy? CachedMap;
    }
}
