using Engine;

namespace NimbraRenderer;

/// <summary>Meshes that passes draw by themselves, made at their first use.</summary>
public static class NBRPDrawUtils
{
    static Mesh? fullscreenTriangle;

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
}
