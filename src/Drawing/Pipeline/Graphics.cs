using Engine.Rendering;

namespace Engine;

/// <summary>Drawing without a pipeline: at once, or once as a part of the scene.</summary>
public static class Graphics
{
    static readonly CommandBuffer commands = new() { name = "Graphics" };

    /// <summary>Runs a command buffer now; its results can be used at once.</summary>
    public static void ExecuteCommandBuffer(CommandBuffer buffer) => buffer.Execute();

    /// <summary>Copies a picture over the whole target, scaled; a target of null is the screen.</summary>
    public static void Blit(Texture? source, RenderTexture? target) => Blit(source, target, FullScreen.Copy);

    /// <summary>Draws the unit square over the target, with the source as "_MainTex".</summary>
    public static void Blit(Texture? source, RenderTexture? target, Material material, int pass = -1)
    {
        commands.Blit(source, target ?? Device.Screen, material, pass);
        commands.ExecuteAndClear();
    }

    /// <summary>Copies every level and slice that both have; the texels must have the same size.</summary>
    public static void CopyTexture(Texture source, Texture target)
    {
        commands.CopyTexture(source, target);
        commands.ExecuteAndClear();
    }

    /// <summary>Draws a mesh in this frame, for every camera that sees the layer, as if a renderer stood there.</summary>
    public static void DrawMesh(MeshBase mesh, Matrix4x4 matrix, Material material, int layer, int subMesh = 0)
    {
        MainThread.Check();
        QueuedMesh.Add(mesh, matrix, material, layer, subMesh);
    }
}
