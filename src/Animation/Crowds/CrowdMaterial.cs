using Engine;

namespace VoskPallad;

/// <summary>Creates materials for characters whose poses are in a texture.</summary>
static class CrowdMaterial
{
    const string DefaultShader = "Objects/Crowd";
    const string Instancing = "INSTANCING_ON";
    const string Holes = "_ALPHATEST_ON";

    static readonly int boneTexture = Shader.PropertyToID("_boneTexture");
    static readonly int width = Shader.PropertyToID("_boneTextureWidth");
    static readonly int height = Shader.PropertyToID("_boneTextureHeight");
    static readonly int blockWidth = Shader.PropertyToID("_boneTextureBlockWidth");
    static readonly int blockHeight = Shader.PropertyToID("_boneTextureBlockHeight");

    /// <summary>
    /// Creates a copy of a material for crowds. If its shader does not support poses from a texture, it is replaced with the
    /// default crowd shader.
    /// </summary>
    public static Material? Make(Material? original)
    {
        if (!original.Exists())
            return null;
        var made = new Material(original) { enableInstancing = true };
        if (!made.HasProperty(boneTexture) && Shader.Find(DefaultShader) is { } shader)
            made.shader = shader;
        made.EnableKeyword(Instancing);
        return made;
    }

    /// <summary>
    /// Returns the materials for shadows. Only materials with transparent holes need their own; the others share one.
    /// </summary>
    public static Material?[] ForShadows(Material?[] materials) =>
        Array.ConvertAll(
            materials,
            material =>
                material is null || material.IsKeywordEnabled(Holes)
                    ? material
                    : Array.Find(
                        materials,
                        other => other is not null && other.shader == material.shader && !other.IsKeywordEnabled(Holes)
                    )
        );

    public static void Prepare(Material?[] materials, VertexCache cache, int texture)
    {
        if (
            AnimationInstanceMgr.Instance.FindTexture(cache.boneTextureIndex) is not { } poses
            || texture >= poses.boneTexture.Length
        )
            return;
        Texture2D shown = poses.boneTexture[texture];
        foreach (Material? material in materials)
        {
            if (!material.Exists())
                continue;
            material.SetTexture(boneTexture, shown);
            material.SetInt(width, shown.width);
            material.SetInt(height, shown.height);
            material.SetInt(blockWidth, poses.blockWidth);
            material.SetInt(blockHeight, poses.blockHeight);
        }
    }
}
