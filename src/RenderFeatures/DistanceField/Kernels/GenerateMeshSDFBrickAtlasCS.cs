using Engine;
using Engine.Rendering;

namespace NimbraRenderer.GlobalSDF;

/// <summary>Copies the bricks of one mesh to their slots in the atlas.</summary>
sealed class GenerateMeshSDFBrickAtlasCS(ComputeShader shader) : GlobalSDFCS(shader, "CopyMeshSDFBrickToAtlasCS")
{
    public RenderTargetId MeshSDFBrickAtlas;
    public ComputeBuffer? MeshSDFBrickOffsetsBuffer;
    public ComputeBuffer? BinaryDataBuffer;

    /// <summary>Cells of the mesh along each axis: there is one group for each, whatever the caller asks for.</summary>
    public Vector3 Dimensions;

    /// <summary>Voxels of a brick along each axis.</summary>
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
