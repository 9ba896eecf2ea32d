using Engine;

namespace NimbraRenderer;

/// <summary>Meshes that passes draw by themselves, made at their first use.</summary>
public static partial class NBRPDrawUtils
{
    static Mesh? fullscreenTriangle;
    static Mesh? fullscreenQuad;
    static Mesh? fullscreenLight;

    /// <summary>Covers the whole target where view and projection are the identity.</summary>
    public static Mesh FullscreenTriangle =>
        fullscreenTriangle.Exists()
            ? fullscreenTriangle
            : fullscreenTriangle = new()
            {
                name = "Fullscreen Triangle",
                vertices = [new(-1f, -1f, 0f), new(-1f, 3f, 0f), new(3f, -1f, 0f)],
                uv = [new(0f, 0f), new(0f, 2f), new(2f, 0f)],
                triangles = [0, 1, 2],
            };

    /// <summary>The same in two triangles, for shaders that work with the corners.</summary>
    public static Mesh FullscreenBlitMesh =>
        fullscreenQuad.Exists()
            ? fullscreenQuad
            : fullscreenQuad = new()
            {
                name = "Fullscreen Quad",
                vertices = [new(-1f, -1f, 0f), new(-1f, 1f, 0f), new(1f, -1f, 0f), new(1f, 1f, 0f)],
                uv = [new(0f, 0f), new(0f, 1f), new(1f, 0f), new(1f, 1f)],
                triangles = [0, 1, 2, 2, 1, 3],
            };

    /// <summary>What a light covers that reaches the whole picture.</summary>
    public static Mesh FullscreenMesh => fullscreenLight.Exists() ? fullscreenLight : fullscreenLight = CreateFullscreenMesh();

    /// <summary>For render functions: draws the material over what is bound, and puts the camera's view back.</summary>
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
