using Engine;

namespace VoskPallad;

/// <summary>Creates materials for characters whose poses are in a texture.</summary>
static class CrowdMaterial
{
    const string DefaultShader = "Objects/Crowd";
    const string Instancing = "INSTANCING_ON";
    const string AlphaTest = "_ALPHATEST_ON";

    static readonly int boneTexture = Shader.PropertyToID("_boneTexture");
    static readonly int textureWidth = Shader.PropertyToID("_boneTextureWidth");
    static readonly int textureHeight = Shader.PropertyToID("_boneTextureHeight");
    static readonly int blockWidth = Shader.PropertyToID("_boneTextureBlockWidth");
    static readonly int blockHeight = Shader.PropertyToID("_boneTextureBlockHeight");

    /// <summary>
    /// Creates a copy of a material for crowds. If its shader does not support poses from a texture, it is replaced with the
    /// default crowd shader.
    /// </summary>
    public static Material? Create(Material? original)
    {
        if (!original.Exists())
            return null;
        var material = new Material(original) { enableInstancing = true };
        if (!material.HasProperty(boneTexture) && Shader.Find(DefaultShader) is { } shader)
            material.shader = shader;
        material.EnableKeyword(Instancing);
        return material;
    }

    /// <summary>
    /// Returns the material for the shadow of each sub-mesh. Materials with transparent holes are kept; all others with the same
    /// shader are replaced with the first of them.
    /// </summary>
    public static Material?[] ForShadows(Material?[] materials) =>
        Array.ConvertAll(
            materials,
            material =>
                material is null || material.IsKeywordEnabled(AlphaTest)
                    ? material
                    : Array.Find(
                        materials,
                        other => other is not null && other.shader == material.shader && !other.IsKeywordEnabled(AlphaTest)
                    )
        );

    public static void SetPoseTexture(Material?[] materials, VertexCache cache, int texture)
    {
        if (
            AnimationInstanceMgr.Instance.FindTexture(cache.boneTextureIndex) is not { } poses
            || texture >= poses.boneTexture.Length
        )
            return;
        Texture2D poseTexture = poses.boneTexture[texture];
        foreach (Material? material in materials)
        {
            if (!material.Exists())
                continue;
            material.SetTexture(boneTexture, poseTexture);
            material.SetInt(textureWidth, poseTexture.width);
            material.SetInt(textureHeight, poseTexture.height);
            material.SetInt(blockWidth, poses.blockWidth);
            material.SetInt(blockHeight, poses.blockHeight);
        }
    }
}
