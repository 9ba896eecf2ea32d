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
            RequestMaterial(new(MaterialOpType.Replace, matPath, renderName) { isReplaceTex = isReplaceTex });
    }

    /// <summary>Adds a material, with which the character or one renderer is drawn additionally.</summary>
    /// <param name="index">The index of the new material, or -1 to append it.</param>
    public void AddMaterial(string matPath, bool isReplaceTex = false, string renderName = "", int index = -1)
    {
        if (HotFix.Replaces(482, this, matPath, isReplaceTex, renderName, index))
            return;
        Trace("AddMaterial LoadMaterial: {0}, {1}, {2}, {3}", matPath, isReplaceTex, renderName, index);
        if (renderName == "" || GetRenders(renderName).Count > 0)
            RequestMaterial(new(MaterialOpType.Add, matPath, renderName) { isReplaceTex = isReplaceTex, addIndex = index });
    }

    /// <summary>
    /// Removes a material that <see cref="AddMaterial"/> or <see cref="ReplaceMaterial"/> has applied. Original materials that
    /// it has replaced are restored.
    /// </summary>
    public void RemoveMaterial(string matPath, string renderName = "")
    {
        if (HotFix.Replaces(484, this, matPath, renderName))
            return;
        if (!opDict.ContainsKey(matPath))
            return;
        Trace("RemoveMaterial {0}, {1}", matPath, renderName);
        ClearMaterialCoroutine(matPath, renderName);
        // Update the state immediately, even if the material is still loading: it may be requested again before.
        List<Renderer> affectedRenderers = GetRenders(renderName)
            .FindAll(renderer => replacedMaterial.GetValueOrDefault(renderer) == matPath);
        foreach (Renderer renderer in affectedRenderers)
        {
            replacedMaterial.Remove(renderer);
            // The previous replacement was still visible, because the new material was not loaded yet.
            if (visibleReplacements.TryGetValue(renderer, out string? visiblePath) && visiblePath != matPath)
                RemoveFromRenderer(renderer, visiblePath);
        }
        // Cancel pending changes of all materials, which were intended for the replacement.
        CancelPendingChanges(affectedRenderers, static change => change is { type: > MaterialOpType.Replace, matPath: "" });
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
        List<Renderer> affectedRenderers = GetRenders(renderName);
        affectedRenderers.ForEach(RestoreRenderer);
        CancelPendingChanges(
            affectedRenderers,
            static change => change.type is not (MaterialOpType.Replace or MaterialOpType.Remove)
        );
    }

    /// <summary>Cancels pending changes for the given renderers.</summary>
    void CancelPendingChanges(List<Renderer> renderers, Predicate<SetMaterialRecord> filter)
    {
        foreach (List<SetMaterialRecord> pending in setMaterialRecords.Values.Append(requestedTextures))
            for (int i = pending.Count - 1; i >= 0; i--)
            {
                SetMaterialRecord change = pending[i];
                List<Renderer> targets = GetRenders(change.renderName);
                if (!filter(change) || !targets.Exists(renderers.Contains))
                    continue;
                // Keep the change for the other renderers.
                pending.RemoveAt(i);
                pending.InsertRange(i, targets.Except(renderers).Select(other => change with { renderName = other.name }));
            }
    }

    void RestoreRenderer(Renderer renderer)
    {
        replacedMaterial.Remove(renderer);
        visibleReplacements.Remove(renderer);
        if (!renderer.Exists() || !originalMaterial.ContainsKey(renderer))
            return;
        Material[] originals = RestoreValues(renderer);
        Trace("RestoreMaterial materials: {0}", originals.Length);
        addedMaterials.ExceptWith(renderer.sharedMaterials);
        renderer.materials = originals;
    }

    void RealReplaceMaterial(SetMaterialRecord record)
    {
        if (HotFix.Replaces(479, this, record))
            return;
        if (GetLoaded<Material>(record.matPath) is not { } material)
            return;
        Trace("RealReplaceMaterial 1 {0}", record.matPath);
        foreach (Renderer renderer in GetRenders(record.renderName))
        {
            // Another replacement may have been requested while the material was loading.
            if (replacedMaterial.GetValueOrDefault(renderer) != record.matPath || !TryReadMaterials(renderer, material))
                continue;
            int remaining = originalMaterial[renderer].Length;
            for (int i = 0; i < tMaterials.Count && remaining > 0; i++)
                if (!addedMaterials.Contains(tMaterials[i]))
                    (tMaterials[i], remaining) = (material, remaining - 1);
            renderer.materials = [.. tMaterials];
            visibleReplacements[renderer] = record.matPath;
            Trace("RealReplaceMaterial 2 {0}", renderer.name);
        }
    }

    void RealAddMaterial(SetMaterialRecord record)
    {
        if (HotFix.Replaces(481, this, record))
            return;
        if (GetLoaded<Material>(record.matPath) is not { } material)
            return;
        Trace("RealAddMaterial  {0}, {1}, {2}, {3}", record.matPath, record.isReplaceTex, record.renderName, record.addIndex);
        foreach (Renderer renderer in GetRenders(record.renderName))
        {
            if (!TryReadMaterials(renderer, material))
                continue;
            int index = record.addIndex < 0 ? tMaterials.Count : record.addIndex;
            if (index > tMaterials.Count)
                break;
            tMaterials.Insert(index, material);
            renderer.materials = [.. tMaterials];
            addedMaterials.Add(renderer.materials[index]);
            Trace("AddMaterial {0}", renderer.name);
        }
    }

    void RealRemoveMaterial(SetMaterialRecord record)
    {
        if (HotFix.Replaces(483, this, record))
            return;
        foreach (Renderer renderer in GetRenders(record.renderName))
            RemoveFromRenderer(renderer, record.matPath);
    }

    void RemoveFromRenderer(Renderer renderer, string matPath)
    {
        if (!renderer.Exists() || GetLoaded<Material>(matPath) is not { } material)
            return;
        tMaterials.Clear();
        renderer.GetMaterials(tMaterials);
        // The character may use the same material as one of its original materials.
        List<Material?> removedMaterials = tMaterials.FindAll(usedMaterial =>
            IsCreatedFrom(usedMaterial, material) && !originalMaterial[renderer].Contains(usedMaterial)
        );
        foreach (Material? usedMaterial in removedMaterials)
        {
            tMaterials.Remove(usedMaterial);
            addedMaterials.Remove(usedMaterial);
            Destroy(usedMaterial);
        }
        if (visibleReplacements.GetValueOrDefault(renderer) == matPath)
        {
            visibleReplacements.Remove(renderer);
            // Other code may have assigned different materials since then, for example the helper of a horse to its rider.
            if (removedMaterials.Count > 0)
                tMaterials.InsertRange(0, RestoreValues(renderer));
        }
        renderer.materials = [.. tMaterials];
    }

    /// <summary>Adds a change that waits for its material, and loads the material.</summary>
    void RequestMaterial(SetMaterialRecord record)
    {
        AddParamRecord(record.matPath, record);
        LoadMaterial(record.matPath);
        // Request the textures now, not after loading, so that later changes take precedence.
        if (record.isReplaceTex)
            ReplaceTextureUseDefaultMat(record.matPath, record.renderName);
    }

    /// <summary>
    /// Reads the materials of a renderer into <see cref="tMaterials"/>. Returns false if the renderer was destroyed or already
    /// uses the new material.
    /// </summary>
    bool TryReadMaterials(Renderer renderer, Material material)
    {
        tMaterials.Clear();
        if (!renderer.Exists())
            return false;
        renderer.GetMaterials(tMaterials);
        return !tMaterials.Exists(usedMaterial => IsCreatedFrom(usedMaterial, material));
    }

    /// <summary>
    /// Returns whether a material was created from another one. Copies contain the name of the original material.
    /// </summary>
    static bool IsCreatedFrom(Material? candidate, Material material) =>
        candidate is not null && candidate.name.Contains(material.name);

    void Trace(string format, params ReadOnlySpan<object?> values)
    {
        if (HotFix.IsReplaced(502))
            MaterialHelperLog(string.Format(format, values));
    }
}
