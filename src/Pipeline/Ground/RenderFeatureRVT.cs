using Engine;
using Engine.Rendering;
using NimbraRenderer.RVT;

namespace NimbraRenderer;

/// <summary>Renders the missing tiles of the terrain's virtual textures. Adds no pass if there are none.</summary>
[ScriptApi]
public sealed class RenderFeatureRVT : INBRPRenderFeature
{
    public override bool IsActive(NBRPRenderGraph graph) =>
        base.IsActive(graph) && graph.FrameData.addtionalCameraData.rvtSys is { } ground && ground.SpaceCount() > 0;

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context)
    {
        if (
            graph.FrameData.addtionalCameraData.rvtSys is { m_Updated: true, m_EnableRVT: true } ground
            && ground.HasTilesToPaint()
        )
            graph.AddRenderPass<DummyData>("Runtime VirtualTexture", InjectPoint.RenderRuntimeVirtualTexture, SetUp, Render);
    }

    // The textures belong to the terrain and are not managed by the render graph, so the pass must not be culled.
    static void SetUp(PassSetUpContext ctx, ref DummyData data) => ctx.pass.AvoidCull = true;

    static void Render(PassRenderContext ctx, ref DummyData data)
    {
        VirtualTextureSystem ground = ctx.graph.FrameData.addtionalCameraData.rvtSys!;
        for (int i = 0; i < ground.SpaceCount(); i++)
        {
            VirtualTextureSpace space = ground.GetSpace(i);
            if (space.Tiles.IsCopied || !space.Tiles.MakeRoom())
                continue;
            if (PaintAll(ctx, space))
                space.Publish();
        }
    }

    /// <summary>
    /// Renders all pending tiles. Returns false if a shader program was not ready. The next frame then starts again.
    /// </summary>
    static bool PaintAll(PassRenderContext ctx, VirtualTextureSpace space)
    {
        long missing = ctx.context.Missing;
        bool before = ctx.context.AnyCanBeMissing;
        ctx.context.AnyCanBeMissing = true;
        foreach (TileEntry tile in space.Tiles.UploadTiles)
            if (ctx.context.Missing == missing)
                Paint(ctx, space, tile);
        ctx.context.AnyCanBeMissing = before;
        return ctx.context.Missing == missing;
    }

    /// <summary>Renders one tile. If this fails, only this tile is discarded.</summary>
    static void Paint(PassRenderContext ctx, VirtualTextureSpace space, TileEntry tile)
    {
        try
        {
            TilePainter.Paint(ctx.cmd, space.Tiles, tile);
            ctx.Execute();
        }
        catch (Exception e)
        {
            ctx.cmd.Clear();
            space.GiveUp(tile, e.Message);
        }
    }
}
