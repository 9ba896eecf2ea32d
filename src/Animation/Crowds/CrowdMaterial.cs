using Engine;

namespace VoskPallad;

/// <summary>Materials that show figures in the poses of a texture.</summary>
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

    /// <summary>A copy whose shader knows the poses. Most figures have the ordinary one, and get that of crowds.</summary>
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

    /// <summary>Only what is full of holes needs its own material to cast a shadow.</summary>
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
