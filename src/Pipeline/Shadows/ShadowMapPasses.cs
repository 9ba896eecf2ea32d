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
    readonly string keptName;
    readonly Func<NBRPRenderingData, ShadowCache> cacheOf;
    readonly Func<(int, int)> size;
    readonly Action<PassRenderContext, LayerMask, bool> draw;
    readonly SetUpFunc<Data> setUpKept;
    readonly RenderFunc<Data> renderKept;
    readonly SetUpFunc<Data> setUp;
    readonly RenderFunc<Data> render;

    /// <param name="size">Returns the size of the shadow map in this frame.</param>
    /// <param name="draw">
    /// Draws the shadow casters on the given layers. If the last argument is true, casters that listeners draw in each frame are
    /// excluded.
    /// </param>
    public ShadowMapPasses(
        string mapName,
        string keptName,
        Func<NBRPRenderingData, ShadowCache> cacheOf,
        Func<(int, int)> size,
        Action<PassRenderContext, LayerMask, bool> draw
    )
    {
        (this.mapName, this.keptName, this.cacheOf, this.size, this.draw) = (mapName, keptName, cacheOf, size, draw);
        (setUpKept, renderKept, setUp, render) = (SetUpKept, RenderKept, SetUp, Render);
    }

    public void Add(NBRPRenderGraph graph, string keptPass, InjectPoint keptPoint, string pass, InjectPoint point)
    {
        ShadowCache cache = cacheOf(graph.FrameData);
        if (cache.Kept.value != 0 && !cache.IsDrawn)
            graph.AddRenderPass(keptPass, keptPoint, setUpKept, renderKept);
        graph.AddRenderPass(pass, point, setUp, render);
    }

    void SetUpKept(PassSetUpContext ctx, ref Data data) =>
        ctx.pass.OutputTextureAsColor(CreateMap(ctx, keptName, true), ClearFlags.None, Color.red);

    void RenderKept(PassRenderContext ctx, ref Data data)
    {
        ShadowCache cache = cacheOf(ctx.graph.FrameData);
        long missing = ctx.context.Missing;
        ctx.cmd.ClearTargets(depth: true, color: true, Color.red);
        draw(ctx, cache.Kept, true);
        if (ctx.context.Missing == missing)
            cache.NoteDrawn();
        ctx.RestoreView();
    }

    void SetUp(PassSetUpContext ctx, ref Data data)
    {
        data.Map = CreateMap(ctx, mapName, false);
        ctx.pass.OutputTextureAsColor(data.Map, ClearFlags.None, Color.red);
        data.Kept = cacheOf(ctx.graph.FrameData).Kept.value != 0 ? CreateMap(ctx, keptName, true) : null;
        if (data.Kept is not null)
            ctx.pass.InputTexture(data.Kept, InputIDConst.None);
    }

    void Render(PassRenderContext ctx, ref Data data)
    {
        if (data.Kept is null)
            ctx.cmd.ClearTargets(depth: true, color: true, Color.red);
        else
            ctx.cmd.CopyTexture(ctx.pass.GetGraphicIdentier(data.Kept), ctx.pass.GetGraphicIdentier(data.Map));
        draw(ctx, ~cacheOf(ctx.graph.FrameData).Kept.value, false);
        ctx.RestoreView();
    }

    ResourceProxy CreateMap(PassSetUpContext ctx, string name, bool isKept)
    {
        var (width, height) = size();
        return ctx.graph.CreateTexture(
            name,
            NBRPShadowUtils.GetShadowMapDesc(width, height, MainLightCSM.k_ShadowmapBufferBits),
            global: isKept
        );
    }

    struct Data
    {
        public ResourceProxy Map;
        public ResourceProxy? Kept;
    }
}
