using Engine;
using Engine.Rendering;
using NimbraRenderer.RVT;

namespace NimbraRenderer;

/// <summary>Renders the missing tiles of the terrain's virtual textures. Adds no pass if there are none.</summary>
[ScriptApi]
public sealed class RenderFeatureRVT : INBRPRenderFeature
{
    public override bool IsActive(NBRPRenderGraph graph) =>
        base.IsActive(graph) && graph.FrameData.addtionalCameraData.rvtSys is { } terrain && terrain.SpaceCount() > 0;

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context)
    {
        if (
            graph.FrameData.addtionalCameraData.rvtSys is { m_Updated: true, m_EnableRVT: true } terrain
            && terrain.HasTilesToPaint()
        )
            graph.AddRenderPass<DummyData>("Runtime VirtualTexture", InjectPoint.RenderRuntimeVirtualTexture, SetUp, Render);
    }

    // The textures belong to the terrain and are not managed by the render graph, so the pass must not be culled.
    static void SetUp(PassSetUpContext ctx, ref DummyData data) => ctx.pass.AvoidCull = true;

    static void Render(PassRenderContext ctx, ref DummyData data)
    {
        VirtualTextureSystem terrain = ctx.graph.FrameData.addtionalCameraData.rvtSys!;
        for (int i = 0; i < terrain.SpaceCount(); i++)
        {
            VirtualTextureSpace space = terrain.GetSpace(i);
            if (space.Tiles.IsCopied || !space.Tiles.CreateNextTexture())
                continue;
            if (PaintTiles(ctx, space))
                space.UploadPageTable();
        }
    }

    /// <summary>
    /// Renders all pending tiles. Returns false if a shader program was not ready. The next frame then starts again.
    /// </summary>
    static bool PaintTiles(PassRenderContext ctx, VirtualTextureSpace space)
    {
        long missingBefore = ctx.context.MissingDraws;
        bool couldSkipBefore = ctx.context.CanSkipAnyDraw;
        ctx.context.CanSkipAnyDraw = true;
        foreach (TileEntry tile in space.Tiles.UploadTiles)
            if (ctx.context.MissingDraws == missingBefore)
                PaintTile(ctx, space, tile);
        ctx.context.CanSkipAnyDraw = couldSkipBefore;
        return ctx.context.MissingDraws == missingBefore;
    }

    /// <summary>Renders one tile. If this fails, only this tile is discarded.</summary>
    static void PaintTile(PassRenderContext ctx, VirtualTextureSpace space, TileEntry tile)
    {
        try
        {
            TilePainter.Paint(ctx.cmd, space.Tiles, tile);
            ctx.Execute();
        }
        catch (Exception e)
        {
            ctx.cmd.Clear();
            space.RejectTile(tile, e.Message);
        }
    }
}
