/*
 * Binds seven buffers to a compute kernel and records an indirect dispatch, whose group counts are
 * read from a buffer instead of being passed as numbers. Only CtxDispatchIndirect is overridden,
 * so the inherited CtxDispatch would run the kernel without binding these fields.
 */
using Engine;

namespace NimbraRenderer.GlobalSDF;

/// <summary>Lists the objects that overlap each changed page.</summary>
sealed class CullObjectsToGridCS(ComputeShader shader) : GlobalSDFCS(shader, "CullObjectsToGridCS")
{
    public ComputeBuffer? RWCulGridAllocator;
    public ComputeBuffer? RWCullGridObjectHeader;
    public ComputeBuffer? RWCullGridObjectArray;
    public ComputeBuffer? ObjectIndexBuffer;
    public ComputeBuffer? ObjectIndexNumBuffer;
    public ComputeBuffer? CullGridTileBuffer;
    public ComputeBuffer? meshSDFDatasBuffer;

    public override void CtxDispatchIndirect(PassRenderContext ctx, ComputeBuffer buffer)
    {
        Bind(ctx, GlobalSDFConstants.RWBUFFER_CULL_GRID_ALLOCATOR, RWCulGridAllocator);
        Bind(ctx, GlobalSDFConstants.RWBUFFER_CULL_GRID_OBJECT_HEADER, RWCullGridObjectHeader);
        Bind(ctx, GlobalSDFConstants.RWBUFFER_CULL_GRID_OBJECT_ARRAY, RWCullGridObjectArray);
        Bind(ctx, GlobalSDFConstants.BUFFER_OBJECT_INDEX, ObjectIndexBuffer);
        Bind(ctx, GlobalSDFConstants.BUFFER_OBJECT_INDEX_NUM, ObjectIndexNumBuffer);
        Bind(ctx, GlobalSDFConstants.BUFFER_CULL_GRID_TILE, CullGridTileBuffer);
        // Buffers are bound per kernel, so the object data must be bound here even if
        // CullObjectToClipMapCS has already bound the same buffer to this property.
        Bind(ctx, GlobalSDFConstants.BUFFER_INPUT_SDF_DATA, meshSDFDatasBuffer);
        base.CtxDispatchIndirect(ctx, buffer);
    }
}
