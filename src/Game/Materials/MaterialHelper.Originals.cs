using System.Runtime.CompilerServices;
using Ambrix.AssetBundles;
using Engine;

namespace VoskEngine;

// The figure's own looks, which come back when all that the helper has done is over.
public sealed partial class MaterialHelper
{
    /// <summary>Of each material the values that helpers have changed, as they were before.</summary>
    static readonly ConditionalWeakTable<Material, Dictionary<(MaterialOpType, int), Value>> formerValues = [];

    /// <summary>
    /// The figure's own material where others are shown in the place of those of the renderer, to be changed for this figure alone; null
    /// where they are shown themselves.
    /// </summary>
    internal static Material? Covered(Renderer renderer, int index)
    {
        if (all.Find(other => other.shownReplacements.ContainsKey(renderer)) is not { } helper)
            return null;
        Material[] own = helper.originalMaterial[renderer] = MakeOwn(renderer, helper.originalMaterial[renderer]);
        return own.ElementAtOrDefault(index);
    }

    /// <summary>A copy of the figure knows what it wears over its own looks.</summary>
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
        // One that is switched off would not look for them before it is copied in turn.
        if (source.renderers is not null)
            InitOriginalMaterial();
        foreach (var (path, load) in source.opDict)
            if (load.IsOk)
                opDict.Load(path, load.AssetObject is Texture ? typeof(Texture) : typeof(Material));
    }

    /// <summary>The original materials without what has been changed of them.</summary>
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

    /// <summary>A texture as it was before it was changed.</summary>
    static Texture? OriginalTexture(Material material, int id) =>
        formerValues.TryGetValue(material, out var values)
        && values.TryGetValue((MaterialOpType.SetMatTexture, id), out Value value)
            ? value.Texture
            : material.GetTexture(id);

    void Remember(Material material, in SetMaterialRecord change, int id)
    {
        // The lamp sets its values anew in every frame.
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

    /// <param name="copies">Given when a figure is copied, maybe with the helpers that have changed it.</param>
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

    /// <summary>Copies of the materials for a renderer, but of those that are its own already. It does not show them.</summary>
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

    /// <summary>A value of a material, in the form of the change that sets it.</summary>
    /// <param name="ChangedBy">Of a former value, who has set another one since.</param>
    readonly record struct Value(SetMaterialRecord Change, Texture? Texture, MaterialHelper? ChangedBy = null);
}
