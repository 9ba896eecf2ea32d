using System.Runtime.CompilerServices;
using Ambrix.AssetBundles;
using Engine;

namespace VoskEngine;

// The original materials of the character, which are restored when all changes are removed.
public sealed partial class MaterialHelper
{
    /// <summary>The original values of all changed material properties, by material.</summary>
    static readonly ConditionalWeakTable<Material, Dictionary<(MaterialOpType, int), MaterialValue>> originalValues = [];

    /// <summary>
    /// Returns the original material of a renderer if another material currently replaces it, otherwise null. The returned
    /// material belongs to this character only and may be changed.
    /// </summary>
    internal static Material? GetCoveredMaterial(Renderer renderer, int index)
    {
        if (allHelpers.Find(candidate => candidate.visibleReplacements.ContainsKey(renderer)) is not { } helper)
            return null;
        Material[] originals = helper.originalMaterial[renderer] = CreateLocalMaterials(
            renderer,
            helper.originalMaterial[renderer]
        );
        return originals.ElementAtOrDefault(index);
    }

    /// <summary>Copies the state of the materials when the character is copied.</summary>
    void ICopyHook.OnCopied(Component original, CopyMap copies)
    {
        var source = (MaterialHelper)original;
        foreach (Renderer sourceRenderer in source.renderers ?? [])
        {
            if (
                !sourceRenderer.Exists()
                || copies.GetCopy(sourceRenderer) is not Renderer copiedRenderer
                || copiedRenderer == sourceRenderer
            )
                continue;
            foreach (var (sourceMaterial, copiedMaterial) in sourceRenderer.sharedMaterials.Zip(copiedRenderer.sharedMaterials))
            {
                if (source.addedMaterials.Contains(sourceMaterial))
                    addedMaterials.Add(copiedMaterial);
                CopyOriginalValues(sourceMaterial, copiedMaterial, copies);
            }
            if (!source.visibleReplacements.TryGetValue(sourceRenderer, out string? path))
                continue;
            visibleReplacements[copiedRenderer] = replacedMaterial[copiedRenderer] = path;
            originalMaterial[copiedRenderer] = CreateLocalMaterials(copiedRenderer, source.originalMaterial[sourceRenderer]);
        }
        // A copied character that is inactive may be copied again before it would initialize itself.
        if (source.renderers is not null)
            InitOriginalMaterial();
        foreach (var (path, handle) in source.opDict)
            if (handle.IsOk)
                opDict.Load(path, handle.AssetObject is Texture ? typeof(Texture) : typeof(Material));
    }

    /// <summary>Restores the changed values of a renderer's original materials, and returns these materials.</summary>
    Material[] RestoreValues(Renderer renderer)
    {
        Material[] originals = originalMaterial[renderer];
        foreach (Material material in originals)
            RestoreValues(material, static _ => true);
        return originals;
    }

    static void RestoreValues(Material? material, Predicate<MaterialValue> filter)
    {
        if (material is null || !originalValues.TryGetValue(material, out var values))
            return;
        foreach (var (key, value) in values.Where(entry => filter(entry.Value)).ToArray())
        {
            values.Remove(key);
            SetValue(material, key.Item2, value);
        }
    }

    static Texture? GetOriginalTexture(Material material, int id) =>
        originalValues.TryGetValue(material, out var values)
        && values.TryGetValue((MaterialOpType.SetMatTexture, id), out MaterialValue value)
            ? value.Texture
            : material.GetTexture(id);

    void StoreOriginalValue(Material material, in SetMaterialRecord change, int id)
    {
        // The values of the character light are updated in each frame and need not be stored.
        if (ReferenceEquals(change.paramName, customLightPosition) || ReferenceEquals(change.paramName, customLightDirection))
            return;
        var values = originalValues.GetOrCreateValue(material);
        if (values.TryGetValue((change.type, id), out MaterialValue storedValue))
        {
            if (storedValue.ChangedBy != this)
                values[(change.type, id)] = storedValue with { ChangedBy = this };
            return;
        }
        SetMaterialRecord original = change with
        {
            floatValue = material.GetFloat(id),
            intValue = change.type == MaterialOpType.SetMatRenderQueue ? material.renderQueue : material.GetInt(id),
            color = material.GetColor(id),
            vector3 = material.GetVector(id),
            isEnable = material.IsKeywordEnabled(change.paramName),
        };
        values.Add((change.type, id), new(original, material.GetTexture(id), this));
    }

    /// <summary>Copies the stored original values of one material to another one.</summary>
    /// <param name="copies">
    /// The copied objects if a character is copied, because the helpers that have changed the material may be copied as well.
    /// </param>
    static void CopyOriginalValues(Material? from, Material? to, CopyMap? copies = null)
    {
        if (from == to || from is null || !originalValues.TryGetValue(from, out var values))
            return;
        var copiedValues = new Dictionary<(MaterialOpType, int), MaterialValue>(values);
        if (copies is not null)
            foreach (var (key, value) in values)
                copiedValues[key] = value with { ChangedBy = (MaterialHelper?)copies.GetCopy(value.ChangedBy) };
        originalValues.AddOrUpdate(to!, copiedValues);
    }

    /// <summary>
    /// Returns versions of the given materials that only this renderer uses. Shared materials are copied; other materials are
    /// returned unchanged. The current materials of the renderer do not change.
    /// </summary>
    static Material[] CreateLocalMaterials(Renderer renderer, Material[] materials)
    {
        Material?[] currentMaterials = renderer.sharedMaterials;
        renderer.sharedMaterials = materials;
        Material[] localMaterials = Array.ConvertAll(renderer.materials, static material => material!);
        renderer.sharedMaterials = currentMaterials;
        foreach (var (material, copy) in materials.Zip(localMaterials))
            CopyOriginalValues(material, copy);
        return localMaterials;
    }

    /// <summary>The value of a material property, stored as the change that sets it.</summary>
    /// <param name="ChangedBy">For an original value: the helper that has last changed the property.</param>
    readonly record struct MaterialValue(SetMaterialRecord Change, Texture? Texture, MaterialHelper? ChangedBy = null);
}
