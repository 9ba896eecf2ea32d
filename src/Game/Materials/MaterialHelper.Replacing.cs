using Engine;
using ScriptHost;

namespace VoskEngine;

// Replacing and adding materials.
public sealed partial class MaterialHelper
{
    /// <summary>
    /// Replaces the materials of the character or of one renderer. Materials that were added with <see cref="AddMaterial"/>
    /// remain.
    /// </summary>
    /// <param name="isReplaceTex">Whether the new material gets the textures of the materials that it replaces.</param>
    public void ReplaceMaterial(string matPath, bool isReplaceTex = false, string renderName = "")
    {
        if (HotFix.Replaces(480, this, matPath, isReplaceTex, renderName))
            return;
        Trace("ReplaceMaterial {0}, {1}, {2}", matPath, isReplaceTex, renderName);
        bool isNew = false;
        foreach (Renderer renderer in GetRenders(renderName))
        {
            isNew |= replacedMaterial.GetValueOrDefault(renderer) != matPath;
            replacedMaterial[renderer] = matPath;
        }
        if (isNew)
            Request(new(MaterialOpType.Replace, matPath, renderName) { isReplaceTex = isReplaceTex });
    }

    /// <summary>Adds a material, with which the character or one renderer is drawn additionally.</summary>
    /// <param name="index">The index of the new material, or -1 to append it.</param>
    public void AddMaterial(string matPath, bool isReplaceTex = false, string renderName = "", int index = -1)
    {
        if (HotFix.Replaces(482, this, matPath, isReplaceTex, renderName, index))
            return;
        Trace("AddMaterial LoadMaterial: {0}, {1}, {2}, {3}", matPath, isReplaceTex, renderName, index);
        if (renderName == "" || GetRenders(renderName).Count > 0)
            Request(new(MaterialOpType.Add, matPath, renderName) { isReplaceTex = isReplaceTex, addIndex = index });
    }

    /// <summary>Removes an added material. If the material has replaced the original ones, they are restored.</summary>
    public void RemoveMaterial(string matPath, string renderName = "")
    {
        if (HotFix.Replaces(484, this, matPath, renderName))
            return;
        if (!opDict.ContainsKey(matPath))
            return;
        Trace("RemoveMaterial {0}, {1}", matPath, renderName);
        ClearMaterialCoroutine(matPath, renderName);
        // Update the state immediately, even if the material is still loading: it may be requested again before.
        List<Renderer> bare = GetRenders(renderName).FindAll(renderer => replacedMaterial.GetValueOrDefault(renderer) == matPath);
        foreach (Renderer renderer in bare)
        {
            replacedMaterial.Remove(renderer);
            // The previous replacement was still visible, because the new material was not loaded yet.
            if (shownReplacements.TryGetValue(renderer, out string? shown) && shown != matPath)
                TakeAway(renderer, shown);
        }
        // Cancel pending changes of all materials, which were intended for the replacement.
        CallOff(bare, static change => change is { type: > MaterialOpType.Replace, matPath: "" });
        var record = new SetMaterialRecord(MaterialOpType.Remove, matPath, renderName);
        if (NeedWaitForLoading(matPath))
            AddParamRecord(matPath, record);
        else
            RealRemoveMaterial(record);
    }

    /// <summary>Restores the original materials. Pending changes are cancelled.</summary>
    public void RestoreMaterial(string renderName = "")
    {
        if (HotFix.Replaces(485, this, renderName))
            return;
        Trace("RestoreMaterial renderName: {0}", renderName);
        List<Renderer> restored = GetRenders(renderName);
        restored.ForEach(Restore);
        CallOff(restored, static change => change.type is not (MaterialOpType.Replace or MaterialOpType.Remove));
    }

    /// <summary>Cancels pending changes for the given renderers.</summary>
    void CallOff(List<Renderer> renderers, Predicate<SetMaterialRecord> which)
    {
        foreach (List<SetMaterialRecord> waiting in setMaterialRecords.Values.Append(wantedTextures))
            for (int i = waiting.Count - 1; i >= 0; i--)
            {
                SetMaterialRecord change = waiting[i];
                List<Renderer> meant = GetRenders(change.renderName);
                if (!which(change) || !meant.Exists(renderers.Contains))
                    continue;
                // Keep the change for the other renderers.
                waiting.RemoveAt(i);
                waiting.InsertRange(i, meant.Except(renderers).Select(other => change with { renderName = other.name }));
            }
    }

    void Restore(Renderer renderer)
    {
        replacedMaterial.Remove(renderer);
        shownReplacements.Remove(renderer);
        if (!renderer.Exists() || !originalMaterial.ContainsKey(renderer))
            return;
        Material[] originals = BringBack(renderer);
        Trace("RestoreMaterial materials: {0}", originals.Length);
        additions.ExceptWith(renderer.sharedMaterials);
        renderer.materials = originals;
    }

    void RealReplaceMaterial(SetMaterialRecord record)
    {
        if (HotFix.Replaces(479, this, record))
            return;
        if (Loaded<Material>(record.matPath) is not { } material)
            return;
        Trace("RealReplaceMaterial 1 {0}", record.matPath);
        foreach (Renderer renderer in GetRenders(record.renderName))
        {
            // Another replacement may have been requested while the material was loading.
            if (replacedMaterial.GetValueOrDefault(renderer) != record.matPath || !TakeMaterials(renderer, material))
                continue;
            int left = originalMaterial[renderer].Length;
            for (int i = 0; i < tMaterials.Count && left > 0; i++)
                if (!additions.Contains(tMaterials[i]))
                    (tMaterials[i], left) = (material, left - 1);
            renderer.materials = [.. tMaterials];
            shownReplacements[renderer] = record.matPath;
            Trace("RealReplaceMaterial 2 {0}", renderer.name);
        }
    }

    void RealAddMaterial(SetMaterialRecord record)
    {
        if (HotFix.Replaces(481, this, record))
            return;
        if (Loaded<Material>(record.matPath) is not { } material)
            return;
        Trace("RealAddMaterial  {0}, {1}, {2}, {3}", record.matPath, record.isReplaceTex, record.renderName, record.addIndex);
        foreach (Renderer renderer in GetRenders(record.renderName))
        {
            if (!TakeMaterials(renderer, material))
                continue;
            int place = record.addIndex < 0 ? tMaterials.Count : record.addIndex;
            if (place > tMaterials.Count)
                break;
            tMaterials.Insert(place, material);
            renderer.materials = [.. tMaterials];
            additions.Add(renderer.materials[place]);
            Trace("AddMaterial {0}", renderer.name);
        }
    }

    void RealRemoveMaterial(SetMaterialRecord record)
    {
        if (HotFix.Replaces(483, this, record))
            return;
        foreach (Renderer renderer in GetRenders(record.renderName))
            TakeAway(renderer, record.matPath);
    }

    void TakeAway(Renderer renderer, string matPath)
    {
        if (!renderer.Exists() || Loaded<Material>(matPath) is not { } material)
            return;
        tMaterials.Clear();
        renderer.GetMaterials(tMaterials);
        // The character may use the same material as one of its original materials.
        List<Material?> removed = tMaterials.FindAll(own =>
            IsMadeFrom(own, material) && !originalMaterial[renderer].Contains(own)
        );
        foreach (Material? own in removed)
        {
            tMaterials.Remove(own);
            additions.Remove(own);
            Destroy(own);
        }
        if (shownReplacements.GetValueOrDefault(renderer) == matPath)
        {
            shownReplacements.Remove(renderer);
            // Other code may have assigned different materials since then, for example the helper of a horse to its rider.
            if (removed.Count > 0)
                tMaterials.InsertRange(0, BringBack(renderer));
        }
        renderer.materials = [.. tMaterials];
    }

    /// <summary>Adds a change that waits for its material, and loads the material.</summary>
    void Request(SetMaterialRecord record)
    {
        AddParamRecord(record.matPath, record);
        LoadMaterial(record.matPath);
        // Request the textures now, not after loading, so that later changes take precedence.
        if (record.isReplaceTex)
            ReplaceTextureUseDefaultMat(record.matPath, record.renderName);
    }

    /// <summary>
    /// Reads the materials of a renderer into <see cref="tMaterials"/>. Returns false if one of them was created from the new
    /// material.
    /// </summary>
    bool TakeMaterials(Renderer renderer, Material material)
    {
        tMaterials.Clear();
        if (!renderer.Exists())
            return false;
        renderer.GetMaterials(tMaterials);
        return !tMaterials.Exists(own => IsMadeFrom(own, material));
    }

    /// <summary>
    /// Returns whether a material was created from another one. Copies contain the name of the original material.
    /// </summary>
    static bool IsMadeFrom(Material? own, Material material) => own is not null && own.name.Contains(material.name);

    void Trace(string format, params ReadOnlySpan<object?> values)
    {
        if (HotFix.IsReplaced(502))
            MaterialHelperLog(string.Format(format, values));
    }
}
