/*
 * Draws a unit square with the requested passes of a material, after binding the target and
 * replacing the global view and projection matrices. The previous matrices are read first and set
 * again at the end, so later draws see them unchanged. The property block is shared by all calls.
 */
namespace Engine.Rendering;

/// <summary>Draws a material over a whole render target.</summary>
static class FullScreen
{
    static readonly int mainTex = Shader.PropertyToID("_MainTex");
    /// <summary>
    /// Reused by each call, so it must be cleared first, or a call without a texture would still
    /// pass the previous one.
    /// </summary>
    static readonly MaterialPropertyBlock sourceProperties = new();

    // Maps the unit square to the whole target, for shaders that transform their vertices.
    static readonly Matrix4x4 squareToTarget = Matrix4x4.Translate(new(-1f, -1f, 0f)) * Matrix4x4.Scale(new(2f, 2f, 1f));

    /// <summary>Gets or sets the material that copies "_MainTex".</summary>
    public static Material CopyMaterial
    {
        // Created on first use, and again if the cached material no longer exists.
        get =>
            field.Exists()
                ? field
                : field = new(Shader.Find("Copy") ?? throw new InvalidOperationException("Shader \"Copy\" is missing."));
        set => field = value;
    }

    public static void Draw(Texture? texture, RenderTargetId target, Material material, int pass)
    {
        RenderTargets.Bind(target, LoadAction.Load, StoreAction.Store, LoadAction.Load, StoreAction.Store);
        Matrix4x4 view = Globals.Values.Get(BuiltinProperties.ViewMatrix, Matrix4x4.identity);
        Matrix4x4 projection = Globals.Values.Get(BuiltinProperties.ProjectionMatrix, Matrix4x4.identity);
        Globals.SetViewProjection(Matrix4x4.identity, squareToTarget);
        sourceProperties.Clear();
        if (texture is not null)
            sourceProperties.SetTexture(mainTex, texture);
        var (first, end) = material.GetPassRange(pass);
        // Instance 0 is the neutral entry, so no object or instance needs to be added.
        for (int i = first; i < end; i++)
            MeshDraws.Draw(UnitSquare, 0, material, i, 0, 1, sourceProperties);
        Globals.SetViewProjection(view, projection);
    }

    /// <summary>
    /// Both triangles have the same winding order, so culling treats them alike.
    /// </summary>
    static Mesh UnitSquare =>
        field.Exists()
            ? field
            : field = new()
            {
                name = "Unit square",
                vertices = [new(0f, 0f, 0f), new(0f, 1f, 0f), new(1f, 0f, 0f), new(1f, 1f, 0f)],
                uv = [new(0f, 0f), new(0f, 1f), new(1f, 0f), new(1f, 1f)],
                triangles = [0, 1, 2, 2, 1, 3],
            };
}
