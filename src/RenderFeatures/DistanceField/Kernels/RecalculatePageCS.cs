/*
 * Binds the culled object lists, the object data, the brick atlas and four distance textures to a
 * compute kernel, then runs it with group counts from a buffer. The bindings are made only in
 * CtxDispatchIndirect, so the kernel has to be started through that method.
 */
using Engine;
using Engine.Rendering;

namespace NimbraRenderer.GlobalSDF;

/// <summary>Calculates the distances in the changed pages.</summary>
sealed class RecalculatePageCS(ComputeShader shader) : GlobalSDFCS(shader, "RecalculatePageCS")
{
    public ComputeBuffer? CullGridObjectHeader;
    public ComputeBuffer? CullGridObjectArray;
    public ComputeBuffer? GridTileBuffer;
    public ComputeBuffer? InputMashSDFDatas;
    public RenderTargetId sdf0Target;
    public RenderTargetId sdf1Target;
    public RenderTargetId sdf2Target;
    public RenderTargetId sdf3Target;
    public float MaxDistance;
    public RenderTargetId MeshSDFBrickAtlas;
    /// <summary>
    /// If this is filled from GlobalSDFScene.BrickOffsetAtlasTable, the object data must come from
    /// the same state of the scene, because RemoveMesh shifts the offsets of later meshes. An entry
    /// packs a slot as x | y &lt;&lt; 16, so slot (3, 2) is 131075; negative entries are cells
    /// without a brick.
    /// </summary>
    public ComputeBuffer? MeshSDFBrickOffsetTable;

    public override void CtxDispatchIndirect(PassRenderContext ctx, ComputeBuffer buffer)
    {
        Bind(ctx, GlobalSDFConstants.BUFFER_CULL_GRID_OBJECT_HEADER, CullGridObjectHeader);
        Bind(ctx, GlobalSDFConstants.BUFFER_CULL_GRID_OBJECT_ARRAY, CullGridObjectArray);
        Bind(ctx, GlobalSDFConstants.BUFFER_CULL_GRID_TILE, GridTileBuffer);
        Bind(ctx, GlobalSDFConstants.BUFFER_INPUT_SDF_DATA, InputMashSDFDatas);
        // All four textures are bound for each dispatch, so the caller must set all four targets,
        // whichever clip map is being updated.
        Bind(ctx, GlobalSDFConstants.GLOBAL_SDF_3DTEXTURE0, sdf0Target);
        Bind(ctx, GlobalSDFConstants.GLOBAL_SDF_3DTEXTURE1, sdf1Target);
        Bind(ctx, GlobalSDFConstants.GLOBAL_SDF_3DTEXTURE2, sdf2Target);
        Bind(ctx, GlobalSDFConstants.GLOBAL_SDF_3DTEXTURE3, sdf3Target);
        Set(ctx, "MaxDistance", MaxDistance);
        Bind(ctx, "MeshSDFBricksAtlas", MeshSDFBrickAtlas);
        Bind(ctx, "MeshSDFBricksOffsetTable", MeshSDFBrickOffsetTable);
        base.CtxDispatchIndirect(ctx, buffer);
    }
}
