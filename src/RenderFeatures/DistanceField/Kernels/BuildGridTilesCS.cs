/*
 * Feeds a compute kernel from public fields and records its dispatch in the command buffer of the
 * pass. The caller sets the fields and then calls CtxDispatch, which binds the buffers and sets
 * the numbers through the helpers of GlobalSDFCS. Nothing resets the fields, so one that is not
 * set again keeps its value for the next dispatch.
 */
using Engine;

namespace NimbraRenderer.GlobalSDF;

/// <summary>Lists the pages of a clip map that have changed.</summary>
sealed class BuildGridTilesCS(ComputeShader shader) : GlobalSDFCS(shader, "BuildGridTilesCS")
{
    public ComputeBuffer? RWGridTileBuffer;
    public ComputeBuffer? RWGridIndirectArgBuffer;
    public ComputeBuffer? UpdateBoundsBuffer;
    public int NumUpdateBounds;
    public Vector3 GridResolution;
    public Vector3 GridCoordToWorldCenterScale;
    public Vector3 GridCoordToWorldCenterBias;
    public Vector3 TileWorldExtent;
    /// <summary>
    /// Handed over unchanged, so the caller must square the radius: 9 for a radius of 3.
    /// </summary>
    public float InfluenceRadiusSq;

    public override void CtxDispatch(PassRenderContext ctx, int x, int y, int z)
    {
        Bind(ctx, GlobalSDFConstants.RWBUFFER_GRID_TILE, RWGridTileBuffer);
        Bind(ctx, GlobalSDFConstants.RWBUFFER_GRID_INDIRECT_ARG, RWGridIndirectArgBuffer);
        Bind(ctx, GlobalSDFConstants.BUFFER_UPDATE_BOUNDS, UpdateBoundsBuffer);
        Set(ctx, GlobalSDFConstants.INT_NUM_UPDATE_BOUNDS, NumUpdateBounds);
        Set(ctx, GlobalSDFConstants.VEC_GRID_RESOLUTION, GridResolution);
        Set(ctx, GlobalSDFConstants.VEC_GRIDCOORD_TO_WORLD_CENTER_SCALE, GridCoordToWorldCenterScale);
        Set(ctx, GlobalSDFConstants.VEC_GRIDCOORD_TO_WORLD_CENTER_BIAS, GridCoordToWorldCenterBias);
        Set(ctx, GlobalSDFConstants.VEC_TILE_WORLD_EXTENT, TileWorldExtent);
        Set(ctx, GlobalSDFConstants.FLOAT_INFLUENCESQ, InfluenceRadiusSq);
        // Comes last because the command buffer runs in recorded order; a binding recorded later
        // would miss this dispatch.
        base.CtxDispatch(ctx, x, y, z);
    }
}
