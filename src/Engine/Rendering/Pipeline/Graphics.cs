using Engine.Rendering;

namespace Engine;

/// <summary>Drawing at once, outside a frame, and meshes drawn for one frame without a scene object.</summary>
public static class Graphics
{
    /// <summary>Runs a command buffer now; its results can be used at once.</summary>
    public static void ExecuteCommandBuffer(CommandBuffer buffer) => throw new NotImplementedException();

    public static void Blit(Texture? source, RenderTexture? target) => throw new NotImplementedException();

    /// <summary>Draws the unit square over the target, with the source as "_MainTex".</summary>
    public static void Blit(Texture? source, RenderTexture? target, Material material, int pass = -1) =>
        throw new NotImplementedException();

    public static void CopyTexture(Texture source, Texture target) => throw new NotImplementedException();

    /// <summary>Draws a mesh in this frame, for every camera that sees the layer.</summary>
    public static void DrawMesh(Mesh mesh, Matrix4x4 matrix, Material material, int layer, int subMesh = 0) =>
        throw new NotImplementedException();
}
