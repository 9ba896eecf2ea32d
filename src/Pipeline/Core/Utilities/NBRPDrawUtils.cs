using Engine;

namespace NimbraRenderer;

/// <summary>Provides shared meshes for draws without a renderer. Each mesh is created at its first use.</summary>
public static partial class NBRPDrawUtils
{
    /// <summary>Gets a triangle that covers the whole target if the view and projection matrices are the identity.</summary>
    public static Mesh FullscreenTriangle =>
        field.Exists()
            ? field
            : field = new()
            {
                name = "Fullscreen Triangle",
                vertices = [new(-1f, -1f, 0f), new(-1f, 3f, 0f), new(3f, -1f, 0f)],
                uv = [new(0f, 0f), new(0f, 2f), new(2f, 0f)],
                triangles = [0, 1, 2],
            };

    /// <summary>Gets a full-screen quad, for shaders that need the corners of the screen.</summary>
    public static Mesh FullscreenBlitMesh =>
        field.Exists()
            ? field
            : field = new()
            {
                name = "Fullscreen Quad",
                vertices = [new(-1f, -1f, 0f), new(-1f, 1f, 0f), new(1f, -1f, 0f), new(1f, 1f, 0f)],
                uv = [new(0f, 0f), new(0f, 1f), new(1f, 0f), new(1f, 1f)],
                triangles = [0, 1, 2, 2, 1, 3],
            };

    /// <summary>Gets a full-screen triangle without texture coordinates, for directional lights.</summary>
    public static Mesh FullscreenMesh => field.Exists() ? field : field = CreateFullscreenMesh();

    /// <summary>
    /// Draws a full-screen triangle with a material to the bound target and restores the camera's view. For render functions.
    /// </summary>
    public static void DrawFullScreen(PassRenderContext ctx, Material material, int pass = 0)
    {
        ctx.cmd.SetViewProjection(Matrix4x4.identity, Matrix4x4.identity);
        ctx.cmd.DrawMesh(FullscreenTriangle, Matrix4x4.identity, material, 0, pass);
        ctx.RestoreView();
        ctx.Execute();
    }

    public static Mesh CreateFullscreenMesh() =>
        new() { vertices = [new(-1f, 1f, 0f), new(-1f, -3f, 0f), new(3f, 1f, 0f)], triangles = [0, 1, 2] };
}
