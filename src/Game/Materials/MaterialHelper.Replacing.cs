using Engine;
using ScriptHost;

namespace VoskEngine;

// Other materials in the place of the original ones, or over them.
public sealed partial class MaterialHelper
{
    /// <summary>Shows a figure, or one renderer of it, in another material. Materials that were added stay.</summary>
    /// <param name="isReplaceTex">It gets the textures of those whose place it takes.</param>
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

    /// <summary>Draws the figure, or one renderer of it, once more in another material.</summary>
    /// <param name="index">Its place among the materials; -1 puts it behind them.</param>
    public void AddMaterial(string matPath, bool isReplaceTex = false, string renderName = "", int index = -1)
    {
        if (HotFix.Replaces(482, this, matPath, isReplaceTex, renderName, index))
            return;
        Trace("AddMaterial LoadMaterial: {0}, {1}, {2}, {3}", matPath, isReplaceTex, renderName, index);
        if (renderName == "" || GetRenders(renderName).Count > 0)
            Request(new(MaterialOpType.Add, matPath, renderName) { isReplaceTex = isReplaceTex, addIndex = index });
    }

    /// <summary>Takes a material away that was added, or that has replaced the original ones, which then come back.</summary>
    public void RemoveMaterial(string matPath, string renderName = "")
    {
        if (HotFix.Replaces(484, this, matPath, renderName))
            return;
        if (!opDict.ContainsKey(matPath))
            return;
        Trace("RemoveMaterial {0}, {1}", matPath, renderName);
        ClearMaterialCoroutine(matPath, renderName);
        // Now, not when it has been loaded: somebody may want it again before.
        List<Renderer> bare = GetRenders(renderName).FindAll(renderer => replacedMaterial.GetValueOrDefault(renderer) == matPath);
        foreach (Renderer renderer in bare)
        {
            replacedMaterial.Remove(renderer);
            // The one before it has stayed until it would come.
            if (shownReplacements.TryGetValue(renderer, out string? shown) && shown != matPath)
                TakeAway(renderer, shown);
        }
        // What was to go with it is not for the original ones.
        CallOff(bare, static change => change is { type: > MaterialOpType.Replace, matPath: "" });
        var record = new SetMaterialRecord(MaterialOpType.Remove, matPath, renderName);
        if (NeedWaitForLoading(matPath))
            AddParamRecord(matPath, record);
        else
            RealRemoveMaterial(record);
    }

    /// <summary>Brings back the original materials. What still waits for a load will neither take their place nor change them.</summary>
    public void RestoreMaterial(string renderName = "")
    {
        if (HotFix.Replaces(485, this, renderName))
            return;
        Trace("RestoreMaterial renderName: {0}", renderName);
        List<Renderer> restored = GetRenders(renderName);
        restored.ForEach(Restore);
        CallOff(restored, static change => change.type is not (MaterialOpType.Replace or MaterialOpType.Remove));
    }

    /// <summary>Changes that still wait for a load are not made to these renderers any more.</summary>
    void CallOff(List<Renderer> renderers, Predicate<SetMaterialRecord> which)
    {
        foreach (List<SetMaterialRecord> waiting in setMaterialRecords.Values.Append(wantedTextures))
            for (int i = waiting.Count - 1; i >= 0; i--)
            {
                SetMaterialRecord change = waiting[i];
                List<Renderer> meant = GetRenders(change.renderName);
                if (!which(change) || !meant.Exists(renderers.Contains))
                    continue;
                // The others still get it.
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
            // Something else may have been asked for since.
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
        // A figure may have been made with the material.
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
            // Somebody else may have given it other materials since, such as the helper of a horse to its rider.
            if (removed.Count > 0)
                tMaterials.InsertRange(0, BringBack(renderer));
        }
        renderer.materials = [.. tMaterials];
    }

    /// <summary>Lets a change wait for its material, which may be there already.</summary>
    void Request(SetMaterialRecord record)
    {
        AddParamRecord(record.matPath, record);
        LoadMaterial(record.matPath);
        // Not only when it has been loaded: what is asked for from now on counts more.
        if (record.isReplaceTex)
            ReplaceTextureUseDefaultMat(record.matPath, record.renderName);
    }

    /// <summary>Reads the materials of a renderer. False when one of them is made from the new one.</summary>
    bool TakeMaterials(Renderer renderer, Material material)
    {
        tMaterials.Clear();
        if (!renderer.Exists())
            return false;
        renderer.GetMaterials(tMaterials);
        return !tMaterials.Exists(own => IsMadeFrom(own, material));
    }

    /// <summary>The copies that renderers have of a material are told by their names.</summary>
    static bool IsMadeFrom(Material? own, Material material) => own is not null && own.name.Contains(material.name);

    void Trace(string format, params ReadOnlySpan<object?> values)
    {
        if (HotFix.IsReplaced(502))
            MaterialHelperLog(string.Format(format, values));
    }
}
