using Engine;

namespace VoskEngine;

// What is painted onto the textures.
public abstract partial class DressedFigure
{
    /// <summary>Lays one picture over another.</summary>
    public Material? blendTextureMat;

    /// <summary>The same for normal maps.</summary>
    public Material? blendNormalMat;

    /// <summary>What has been painted, to be given back when it is not shown any more.</summary>
    [NotStored]
    public Dictionary<TextureDesc, RenderTexture> blendRTs = [];

    /// <summary>What was there before.</summary>
    [NotStored]
    public Dictionary<TextureDesc, Texture> oriTextures = [];

    /// <summary>The materials that show it. A frozen figure has some that are not in use before it thaws.</summary>
    readonly Dictionary<TextureDesc, List<Material>> paintedMaterials = [];

    /// <summary>What the figure shows together with copies. It ends with the last who does, as nobody knows when that will be.</summary>
    readonly HashSet<RenderTexture> copied = [];

    /// <summary>
    /// Paints a texture onto one that a material has. What has been painted there before stays under it. While the figure is frozen or the
    /// like, its own material is meant, and what covers that shows the paint where it has the same texture.
    /// </summary>
    /// <param name="isNormal">Both are normal maps.</param>
    /// <param name="reduceSizeScale">2 makes a texture of half the width and height, which takes less memory.</param>
    public virtual void CombineTexture(
        string rendererName,
        string baseTexName,
        Texture? addTex,
        bool isNormal,
        int matIndex,
        int reduceSizeScale
    )
    {
        Material[] there = FindMaterials(rendererName, baseTexName, matIndex);
        Texture? shown = there.Select(material => material.GetTexture(baseTexName)).FirstOrDefault(texture => texture.Exists());
        if (shown is null || !addTex.Exists())
            return;
        if (_CombineTexture(shown, addTex, isNormal, reduceSizeScale) is not { } result)
            return;
        var key = new TextureDesc(rendererName, matIndex, baseTexName);
        oriTextures.TryAdd(key, shown);
        Show(key, result, Array.FindAll(there, material => material.GetTexture(baseTexName) == shown));
        blendRTs[key] = result;
    }

    /// <summary>Brings back the texture from before anything was painted onto it.</summary>
    public virtual void RestoreTexture(string rendererName, string baseTexName, int matIndex) =>
        Restore(new(rendererName, matIndex, baseTexName));

    // Also when the figure was never active.
    protected override void TakeApart()
    {
        base.TakeApart();
        foreach (TextureDesc key in blendRTs.Keys.ToArray())
            Show(key, oriTextures[key], []);
    }

    /// <summary>Loads what textures are painted with, where it is not there yet.</summary>
    protected virtual void CreateCombineMat() { }

    /// <summary>The two pictures in one, from the pool; null when there is nothing to paint with.</summary>
    protected virtual RenderTexture? _CombineTexture(Texture baseTex, Texture addTexture, bool isNorm, int reduceSizeScale)
    {
        CreateCombineMat();
        Material? material = isNorm ? blendNormalMat : blendTextureMat;
        if (!material.Exists())
            return null;
        material.SetTexture("_MainTex", baseTex);
        material.SetTexture("_AddTex", addTexture);
        int scale = Math.Max(reduceSizeScale, 1);
        // Smaller levels, as other textures have them: a figure is mostly seen from some way off.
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

    /// <summary>The materials that may be changed for the figure.</summary>
    protected virtual Material?[] MaterialsOf(Renderer renderer) => renderer.materials;

    /// <summary>
    /// The figure's own material and what covers it for a while, as far as they have a texture of that name. What a figure glows with does
    /// not count.
    /// </summary>
    Material[] FindMaterials(string rendererName, string texture, int index)
    {
        if (FindRenderer(rendererName) is not { } renderer || index < 0)
            return [];
        Material?[] shown = MaterialsOf(renderer);
        if (GetComponent<MaterialHelper>() is { } looks)
            shown = Array.FindAll(shown, material => !looks.IsAdded(material));
        Material?[] there = [MaterialHelper.Covered(renderer, index), shown.ElementAtOrDefault(index)];
        return [.. there.OfType<Material>().Where(material => material.Exists() && material.HasTexture(texture))];
    }

    /// <summary>A bone may have the same name, so that is not enough.</summary>
    Renderer? FindRenderer(string name) =>
        FindBoneInChildren(transform, name)?.GetComponent<Renderer>()
        ?? Array.Find(sceneObject.GetComponentsInChildren<Renderer>(includeInactive: true), renderer => renderer.name == name);

    /// <summary>Before a part ends.</summary>
    void ForgetTextures(SkinnedMeshRenderer part)
    {
        // What was painted under its name may be on another part.
        if (FindRenderer(part.name) != part)
            return;
        foreach (TextureDesc key in oriTextures.Keys.Where(key => key.rendererName == part.name).ToArray())
        {
            Restore(key);
            oriTextures.Remove(key);
            paintedMaterials.Remove(key);
        }
    }

    void Restore(TextureDesc key)
    {
        if (oriTextures.TryGetValue(key, out Texture? original))
            Show(key, original, [.. FindMaterials(key.rendererName, key.textureName, key.matIndex).Take(1)]);
    }

    /// <summary>
    /// Gives a texture to materials, and to all that show what has been painted there before: that goes back to the pool, where others
    /// take it.
    /// </summary>
    void Show(TextureDesc key, Texture texture, Material[] on)
    {
        blendRTs.Remove(key, out RenderTexture? former);
        Material?[] worn = FindRenderer(key.rendererName) is { } renderer ? MaterialsOf(renderer) : [];
        var showing = new List<Material>();
        foreach (Material? material in worn.Union(paintedMaterials.GetValueOrDefault(key, [])).Union(on))
        {
            bool isMeant = on.Contains(material) || former is not null && material?.GetTexture(key.textureName) == former;
            if (!isMeant || !material.Exists())
                continue;
            material.SetTexture(key.textureName, texture);
            showing.Add(material);
        }
        paintedMaterials[key] = showing;
        GiveBack(former);
    }

    void GiveBack(RenderTexture? painted)
    {
        if (painted is not null && !copied.Remove(painted))
            RenderTexture.ReleaseTemporary(painted);
    }
}
