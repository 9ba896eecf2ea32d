/*
 * Binds the culled object lists, the page list and four page state buffers to a compute kernel,
 * then runs it with group counts from a buffer.
 */
using Engine;

namespace NimbraRenderer.GlobalSDF;

/// <summary>Stores for each changed page whether any object overlaps it.</summary>
sealed class RecalculateUsedPageBufferCS(ComputeShader shader) : GlobalSDFCS(shader, "RecalculateUsedPageBufferCS")
{
    /// <summary>
    /// The order matters: the name at index i is used for the buffer at index i of
    /// GlobalSDFPageStateListBuffer. Both arrays need the same length, since the loop runs over the
    /// buffers and a fifth one would read past the end of the names.
    /// </summary>
    static readonly string[] pageStateNames =
    [
        "GlobalSDFPageStateListBuffer0",
        "GlobalSDFPageStateListBuffer1",
        "GlobalSDFPageStateListBuffer2",
        "GlobalSDFPageStateListBuffer3",
    ];

    public ComputeBuffer? CullGridObjectHeader;
    public ComputeBuffer? CullGridObjectArray;
    public ComputeBuffer? CullGridTileBuffer;
    public readonly ComputeBuffer?[] GlobalSDFPageStateListBuffer = new ComputeBuffer?[4];

    public override void CtxDispatchIndirect(PassRenderContext ctx, ComputeBuffer buffer)
    {
        Bind(ctx, GlobalSDFConstants.BUFFER_CULL_GRID_OBJECT_HEADER, CullGridObjectHeader);
        Bind(ctx, GlobalSDFConstants.BUFFER_CULL_GRID_OBJECT_ARRAY, CullGridObjectArray);
        Bind(ctx, GlobalSDFConstants.BUFFER_CULL_GRID_TILE, CullGridTileBuffer);
        // Binds all four buffers each time, as no clip map is selected here. An entry that was not
        // set is passed on as null.
        for (int i = 0; i < GlobalSDFPageStateListBuffer.Length; i++)
            Bind(ctx, pageStateNames[i], GlobalSDFPageStateListBuffer[i]);
        base.CtxDispatchIndirect(ctx, buffer);
    }
}
