namespace Engine.Rendering;

// Drawing. A pass of -1 draws every pass of the material in order.
public sealed partial class CommandBuffer
{
    public void DrawMesh(
        Mesh mesh,
        in Matrix4x4 model,
        Material material,
        int subMesh = 0,
        int pass = -1,
        MaterialPropertyBlock? properties = null
    ) => throw new NotImplementedException();

    /// <summary>One instance a matrix, taken from the front of the array.</summary>
    public void DrawMeshInstanced(
        Mesh mesh,
        int subMesh,
        Material material,
        int pass,
        Matrix4x4[] matrices,
        int count,
        MaterialPropertyBlock? properties = null
    ) => throw new NotImplementedException();

    /// <summary>So many instances, told apart by the shader alone.</summary>
    public void DrawMeshInstancedProcedural(
        Mesh mesh,
        int subMesh,
        Material material,
        int pass,
        int count,
        MaterialPropertyBlock? properties = null
    ) => throw new NotImplementedException();

    /// <summary>Vertices without a mesh: the shader makes them from their number.</summary>
    public void DrawProcedural(
        in Matrix4x4 model,
        Material material,
        int pass,
        MeshTopology topology,
        int vertices,
        int instances = 1,
        MaterialPropertyBlock? properties = null
    ) => throw new NotImplementedException();

    /// <summary>Copies a picture over the whole target, scaled.</summary>
    public void Blit(RenderTargetId source, RenderTargetId target) => throw new NotImplementedException();

    /// <summary>
    /// Draws the unit square (0 to 1, texture coordinates alike) over the whole target, with the source as "_MainTex". A
    /// source of none leaves that alone; a target of <see cref="RenderTargetId.Current"/> keeps the binding.
    /// </summary>
    public void Blit(RenderTargetId source, RenderTargetId target, Material material, int pass = -1) =>
        throw new NotImplementedException();
}
