using Engine.Rendering;

namespace Engine;

/// <summary>Draws immediately, without a render pipeline, or adds a mesh to the scene for one frame.</summary>
public static class Graphics
{
    static readonly CommandBuffer commands = new() { name = "Graphics" };

    /// <summary>Executes a command buffer immediately. All later commands see the results.</summary>
    public static void ExecuteCommandBuffer(CommandBuffer buffer) => buffer.Execute();

    /// <summary>Copies a texture to the whole target and scales it. If the target is null, the screen texture is used.</summary>
    public static void Blit(Texture? source, RenderTexture? target) => Blit(source, target, FullScreen.CopyMaterial);

    /// <summary>Draws the unit square over the whole target, with the source as "_MainTex".</summary>
    public static void Blit(Texture? source, RenderTexture? target, Material material, int pass = -1)
    {
        commands.Blit(source, target ?? Device.Screen, material, pass);
        commands.ExecuteAndClear();
    }

    /// <summary>
    /// Copies all mip levels and slices that exist in both textures. The texels must have the same size in bytes.
    /// </summary>
    public static void CopyTexture(Texture source, Texture target)
    {
        commands.CopyTexture(source, target);
        commands.ExecuteAndClear();
    }

    /// <summary>Draws a mesh in this frame, for every camera that renders the layer.</summary>
    public static void DrawMesh(MeshBase mesh, Matrix4x4 matrix, Material material, int layer, int subMesh = 0)
    {
        MainThread.Check();
        SingleFrameMesh.Add(mesh, matrix, material, layer, subMesh);
    }
}
