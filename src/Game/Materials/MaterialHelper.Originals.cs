using System.Runtime.CompilerServices;
using Ambrix.AssetBundles;
using Engine;

namespace VoskEngine;

// The original materials of the character, which are restored when all changes are removed.
public sealed partial class MaterialHelper
{
    /// <summary>The original values of all changed material properties, by material.</summary>
    static readonly ConditionalWeakTable<Material, Dictionary<(MaterialOpType, int), Value>> formerValues = [];

    /// <summary>
    /// Returns the original material of a renderer if another material currently replaces it, otherwise null. The returned
    /// material belongs to this character only and may be changed.
    /// </summary>
    internal static Material? Covered(Renderer renderer, int index)
    {
        if (all.Find(other => other.shownReplacements.ContainsKey(renderer)) is not { } helper)
            return null;
        Material[] own = helper.originalMaterial[renderer] = MakeOwn(renderer, helper.originalMaterial[renderer]);
        return own.ElementAtOrDefault(index);
    }

    /// <summary>Copies the state of the materials when the character is copied.</summary>
    void ICopyHook.CopiedFrom(Component original, CopiedObjects copies)
    {
        var source = (MaterialHelper)original;
        foreach (Renderer worn in source.renderers ?? [])
        {
            if (!worn.Exists() || copies.Of(worn) is not Renderer own || own == worn)
                continue;
            foreach (var (theirs, copied) in worn.sharedMaterials.Zip(own.sharedMaterials))
            {
                if (source.additions.Contains(theirs))
                    additions.Add(copied);
                CopyFormerValues(theirs, copied, copies);
            }
            if (!source.shownReplacements.TryGetValue(worn, out string? path))
                continue;
            shownReplacements[own] = replacedMaterial[own] = path;
            originalMaterial[own] = MakeOwn(own, source.originalMaterial[worn]);
        }
        // A copied character that is inactive may be copied again before it would initialize itself.
        if (source.renderers is not null)
            InitOriginalMaterial();
        foreach (var (path, load) in source.opDict)
            if (load.IsOk)
                opDict.Load(path, load.AssetObject is Texture ? typeof(Texture) : typeof(Material));
    }

    /// <summary>Returns the original materials after their original values were restored.</summary>
    Material[] BringBack(Renderer renderer)
    {
        Material[] originals = originalMaterial[renderer];
        foreach (Material material in originals)
            BringBack(material, static _ => true);
        return originals;
    }

    static void BringBack(Material? material, Predicate<Value> which)
    {
        if (material is null || !formerValues.TryGetValue(material, out var values))
            return;
        foreach (var (key, value) in values.Where(former => which(former.Value)).ToArray())
        {
            values.Remove(key);
            Set(material, key.Item2, value);
        }
    }

    /// <summary>Returns the original texture of a material property.</summary>
    static Texture? OriginalTexture(Material material, int id) =>
        formerValues.TryGetValue(material, out var values)
        && values.TryGetValue((MaterialOpType.SetMatTexture, id), out Value value)
            ? value.Texture
            : material.GetTexture(id);

    void Remember(Material material, in SetMaterialRecord change, int id)
    {
        // The values of the character light are updated in each frame and need not be stored.
        if (ReferenceEquals(change.paramName, customLightPosition) || ReferenceEquals(change.paramName, customLightDirection))
            return;
        var values = formerValues.GetOrCreateValue(material);
        if (values.TryGetValue((change.type, id), out Value former))
        {
            if (former.ChangedBy != this)
                values[(change.type, id)] = former with { ChangedBy = this };
            return;
        }
        SetMaterialRecord before = change with
        {
            floatValue = material.GetFloat(id),
            intValue = change.type == MaterialOpType.SetMatRenderQueue ? material.renderQueue : material.GetInt(id),
            color = material.GetColor(id),
            vector3 = material.GetVector(id),
            isEnable = material.IsKeywordEnabled(change.paramName),
        };
        values.Add((change.type, id), new(before, material.GetTexture(id), this));
    }

    /// <summary>Copies the stored original values of one material to another one.</summary>
    /// <param name="copies">
    /// The copied objects if a character is copied, because the helpers that have changed the material may be copied as well.
    /// </param>
    static void CopyFormerValues(Material? from, Material? to, CopiedObjects? copies = null)
    {
        if (from == to || from is null || !formerValues.TryGetValue(from, out var values))
            return;
        var own = new Dictionary<(MaterialOpType, int), Value>(values);
        if (copies is not null)
            foreach (var (key, value) in values)
                own[key] = value with { ChangedBy = (MaterialHelper?)copies.Of(value.ChangedBy) };
        formerValues.AddOrUpdate(to!, own);
    }

    /// <summary>
    /// Returns copies of the materials that belong to the renderer only. Materials that already do are not copied. The materials
    /// of the renderer itself are not changed.
    /// </summary>
    static Material[] MakeOwn(Renderer renderer, Material[] materials)
    {
        Material?[] shown = renderer.sharedMaterials;
        renderer.sharedMaterials = materials;
        Material[] own = Array.ConvertAll(renderer.materials, static material => material!);
        renderer.sharedMaterials = shown;
        foreach (var (material, copy) in materials.Zip(own))
            CopyFormerValues(material, copy);
        return own;
    }

    /// <summary>The value of a material property, stored as the change that sets it.</summary>
    /// <param name="ChangedBy">For an original value: the helper that has last changed the property.</param>
    readonly record struct Value(SetMaterialRecord Change, Texture? Texture, MaterialHelper? ChangedBy = null);
}
