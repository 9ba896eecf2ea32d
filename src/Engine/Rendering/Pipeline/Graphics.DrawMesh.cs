namespace Engine;

public static partial class Graphics
{
    /// <summary>Draws a mesh in this frame, for every camera that sees the layer.</summary>
    public static void DrawMesh(Mesh mesh, Matrix4x4 matrix, Material material, int layer, int subMesh = 0) =>
        throw new NotImplementedException();
}
