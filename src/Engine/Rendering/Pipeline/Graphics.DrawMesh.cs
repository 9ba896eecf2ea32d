using Engine.Rendering;

namespace Engine;

public static partial class Graphics
{
    /// <summary>Draws a mesh in this frame, for every camera that sees the layer, as if a renderer stood there.</summary>
    public static void DrawMesh(Mesh mesh, Matrix4x4 matrix, Material material, int layer, int subMesh = 0)
    {
        MainThread.Check();
        QueuedMesh.Add(mesh, matrix, material, layer, subMesh);
    }
}
