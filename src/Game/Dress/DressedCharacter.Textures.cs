using Engine;

namespace VoskEngine;

// Textures that are painted onto the materials.
public abstract partial class DressedCharacter
{
    /// <summary>The material that blends two textures.</summary>
    public Material? blendTextureMat;

    /// <summary>The material that blends two normal maps.</summary>
    public Material? blendNormalMat;

    /// <summary>
    /// The painted textures. A texture is released when it is painted over or restored, or when the character is destroyed.
    /// </summary>
    [NotStored]
    public Dictionary<TextureDesc, RenderTexture> blendRTs = [];

    /// <summary>The original textures, from before anything was painted onto them.</summary>
    [NotStored]
    public Dictionary<TextureDesc, Texture> oriTextures = [];

    /// <summary>
    /// The materials that use each painted texture. Some of them may currently be hidden by another material, for example while
    /// the character is frozen.
    /// </summary>
    readonly Dictionary<TextureDesc, List<Material>> paintedMaterials = [];

    /// <summary>
    /// The painted textures that the character shares with its copies. They are not released, because it is unknown how long the
    /// copies use them.
    /// </summary>
    readonly HashSet<RenderTexture> sharedTextures = [];

    /// <summary>
    /// Paints a texture onto a texture of a material. Previously painted textures remain visible below it. If a temporary
    /// material covers the original material, the original material is painted, and also the temporary material if both use the
    /// same texture.
    /// </summary>
    /// <param name="isNormal">Whether the textures are normal maps.</param>
    /// <param name="reduceSizeScale">
    /// The factor by which the width and height of the painted texture are reduced to save memory.
    /// </param>
    public virtual void CombineTexture(
        string rendererName,
        string baseTexName,
        Texture? addTex,
        bool isNormal,
        int matIndex,
        int reduceSizeScale
    )
    {
        Material[] materials = FindMaterials(rendererName, baseTexName, matIndex);
        Texture? currentTexture = materials
            .Select(material => material.GetTexture(baseTexName))
            .FirstOrDefault(texture => texture.Exists());
        if (currentTexture is null || !addTex.Exists())
            return;
        if (_CombineTexture(currentTexture, addTex, isNormal, reduceSizeScale) is not { } result)
            return;
        var key = new TextureDesc(rendererName, matIndex, baseTexName);
        oriTextures.TryAdd(key, currentTexture);
        AssignTexture(key, result, Array.FindAll(materials, material => material.GetTexture(baseTexName) == currentTexture));
        blendRTs[key] = result;
    }

    public virtual void RestoreTexture(string rendererName, string baseTexName, int matIndex) =>
        RestoreOriginal(new(rendererName, matIndex, baseTexName));

    // Releases the textures even if the character was never active.
    protected override void DestroyCore()
    {
        base.DestroyCore();
        foreach (TextureDesc key in blendRTs.Keys.ToArray())
            AssignTexture(key, oriTextures[key], []);
    }

    /// <summary>Loads the materials for painting if they are not loaded yet.</summary>
    protected virtual void CreateCombineMat() { }

    /// <summary>Blends two textures. Returns a texture from the pool, or null if the material for painting is missing.</summary>
    protected virtual RenderTexture? _CombineTexture(Texture baseTex, Texture addTexture, bool isNorm, int reduceSizeScale)
    {
        CreateCombineMat();
        Material? material = isNorm ? blendNormalMat : blendTextureMat;
        if (!material.Exists())
            return null;
        material.SetTexture("_MainTex", baseTex);
        material.SetTexture("_AddTex", addTexture);
        int scale = Math.Max(reduceSizeScale, 1);
        // The texture gets mipmaps, because characters are usually seen from a distance.
        var description = new RenderTextureDescription(
            Math.Max(baseTex.width / scale, 1),
            Math.Max(baseTex.height / scale, 1),
            isNorm ? RenderTextureFormat.ARGB2101010 : RenderTextureFormat.ARGB32
        )
        {
            useMipMap = true,
            autoGenerateMips = true,
        };
        var result = RenderTexture.GetTemporary(description);
        result.wrapMode = TextureWrapMode.Repeat;
        Graphics.Blit(baseTex, result, material);
        return result;
    }

    /// <summary>Returns the materials of a renderer that may be changed for this character.</summary>
    protected virtual Material?[] GetMaterials(Renderer renderer) => renderer.materials;

    /// <summary>
    /// Returns the original material and the material that temporarily covers it, if they have a texture with the given name.
    /// Added effect materials are ignored.
    /// </summary>
    Material[] FindMaterials(string rendererName, string texture, int index)
    {
        if (FindRenderer(rendererName) is not { } renderer || index < 0)
            return [];
        Material?[] visibleMaterials = GetMaterials(renderer);
        if (GetComponent<MaterialHelper>() is { } materialHelper)
            visibleMaterials = Array.FindAll(visibleMaterials, material => !materialHelper.IsAdded(material));
        Material?[] candidates = [MaterialHelper.GetCoveredMaterial(renderer, index), visibleMaterials.ElementAtOrDefault(index)];
        return [.. candidates.OfType<Material>().Where(material => material.Exists() && material.HasTexture(texture))];
    }

    /// <summary>
    /// Returns the renderer with the given name. A bone may have the same name, so objects without a renderer are skipped.
    /// </summary>
    Renderer? FindRenderer(string name) =>
        FindBoneInChildren(transform, name)?.GetComponent<Renderer>()
        ?? Array.Find(sceneObject.GetComponentsInChildren<Renderer>(includeInactive: true), renderer => renderer.name == name);

    /// <summary>Restores the textures of a part before the part is destroyed.</summary>
    void RestorePartTextures(SkinnedMeshRenderer part)
    {
        // The painted textures may belong to another part with the same name.
        if (FindRenderer(part.name) != part)
            return;
        foreach (TextureDesc key in oriTextures.Keys.Where(key => key.rendererName == part.name).ToArray())
        {
            RestoreOriginal(key);
            oriTextures.Remove(key);
            paintedMaterials.Remove(key);
        }
    }

    void RestoreOriginal(TextureDesc key)
    {
        if (oriTextures.TryGetValue(key, out Texture? original))
            AssignTexture(key, original, [.. FindMaterials(key.rendererName, key.textureName, key.matIndex).Take(1)]);
    }

    /// <summary>
    /// Assigns a texture to the given materials and to all materials that used the previous painted texture. The previous texture
    /// returns to the pool and can then be used for other purposes.
    /// </summary>
    void AssignTexture(TextureDesc key, Texture texture, Material[] targets)
    {
        blendRTs.Remove(key, out RenderTexture? previousTexture);
        Material?[] currentMaterials = FindRenderer(key.rendererName) is { } renderer ? GetMaterials(renderer) : [];
        var changedMaterials = new List<Material>();
        foreach (Material? material in currentMaterials.Union(paintedMaterials.GetValueOrDefault(key, [])).Union(targets))
        {
            bool isAffected =
                targets.Contains(material)
                || previousTexture is not null && material?.GetTexture(key.textureName) == previousTexture;
            if (!isAffected || !material.Exists())
                continue;
            material.SetTexture(key.textureName, texture);
            changedMaterials.Add(material);
        }
        paintedMaterials[key] = changedMaterials;
        ReleaseTexture(previousTexture);
    }

    void ReleaseTexture(RenderTexture? texture)
    {
        if (texture is not null && !sharedTextures.Remove(texture))
            RenderTexture.ReleaseTemporary(texture);
    }
}
