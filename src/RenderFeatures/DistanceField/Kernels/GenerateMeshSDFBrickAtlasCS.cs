using Engine;
using Engine.Rendering;

namespace NimbraRenderer.GlobalSDF;

/// <summary>Copies the bricks of a mesh to their slots in the atlas.</summary>
sealed class GenerateMeshSDFBrickAtlasCS(ComputeShader shader) : GlobalSDFCS(shader, "CopyMeshSDFBrickToAtlasCS")
{
    public RenderTargetId MeshSDFBrickAtlas;
    public ComputeBuffer? MeshSDFBrickOffsetsBuffer;
    public ComputeBuffer? BinaryDataBuffer;

    /// <summary>
    /// The number of grid cells of the mesh on each axis. This is also the number of thread groups; the arguments of
    /// <see cref="CtxDispatch"/> are ignored.
    /// </summary>
    public Vector3 Dimensions;

    /// <summary>The number of voxels of a brick on each axis.</summary>
    public Vector3 Resolution;

    public override void CtxDispatch(PassRenderContext ctx, int x, int y, int z)
    {
        Bind(ctx, "RWMeshSDFBrickAtlas", MeshSDFBrickAtlas);
        Bind(ctx, "MeshSDFBrickOffsets", MeshSDFBrickOffsetsBuffer);
        Bind(ctx, "MeshSDFBricksDatas", BinaryDataBuffer);
        Set(ctx, "Dimensions", Dimensions);
        Set(ctx, "Resolution", Resolution);
        base.CtxDispatch(ctx, (int)Dimensions.x, (int)Dimensions.y, (int)Dimensions.z);
    }
}
