using Ambrix.AssetBundles;
using Engine;
using ScriptHost;

namespace VoskEngine;

// Loading of assets, and the changes that wait for them.
public sealed partial class MaterialHelper
{
    /// <summary>The load operations by path. Loaded assets are released when the helper is destroyed.</summary>
    [NotStored]
    public Dictionary<string, AssetOperationHandle> opDict = [];

    /// <summary>The pending changes by the path of their material. Changes with the path "" wait for all loads.</summary>
    [NotStored]
    public Dictionary<string, List<SetMaterialRecord>> setMaterialRecords = [];

    /// <summary>Gets the paths of the assets that are loading.</summary>
    public List<string> loadingMat => [.. opDict.Where(static entry => IsLoading(entry.Value)).Select(static entry => entry.Key)];

    bool IsLoadingAny
    {
        get
        {
            foreach (AssetOperationHandle handle in opDict.Values)
                if (IsLoading(handle))
                    return true;
            return false;
        }
    }

    /// <summary>Returns whether changes of the given materials must wait for a load.</summary>
    public bool NeedWaitForLoading(string matPath)
    {
        if (HotFix.Replaces(492, out bool result, this, matPath))
            return result;
        return matPath == "" ? IsLoadingAny : opDict.TryGetValue(matPath, out AssetOperationHandle? handle) && IsLoading(handle);
    }

    /// <summary>Adds a pending change.</summary>
    public void AddParamRecord(string matPath, SetMaterialRecord record)
    {
        if (HotFix.Replaces(473, this, matPath, record))
            return;
        if (!setMaterialRecords.TryGetValue(matPath, out List<SetMaterialRecord>? pending))
            setMaterialRecords[matPath] = pending = [];
        // Replace an earlier change of the same value. Some values are set in each frame, and loading can take a long time.
        int obsoleteIndex = pending.FindLastIndex(other => record.Overrides(other));
        if (obsoleteIndex >= 0)
            pending.RemoveAt(obsoleteIndex);
        pending.Add(record);
    }

    /// <summary>
    /// Returns the pending changes that can be applied after the given material was loaded. If no asset is loading any more,
    /// the result also contains the changes that apply to all materials.
    /// </summary>
    public List<SetMaterialRecord> GetParamRecord(string matPath)
    {
        if (HotFix.Replaces(474, out List<SetMaterialRecord> result, this, matPath))
            return result;
        List<SetMaterialRecord> changes = [.. setMaterialRecords.GetValueOrDefault(matPath) ?? []];
        if (matPath != "" && !IsLoadingAny)
            changes.AddRange(setMaterialRecords.GetValueOrDefault("") ?? []);
        return changes;
    }

    /// <summary>Removes the changes that <see cref="GetParamRecord"/> returns.</summary>
    public void RemoveParamRecord(string matPath)
    {
        if (HotFix.Replaces(475, this, matPath))
            return;
        setMaterialRecords.Remove(matPath);
        if (!IsLoadingAny)
            setMaterialRecords.Remove("");
    }

    /// <summary>Loads a material if necessary, and then applies its pending changes.</summary>
    public void LoadMaterial(string matPath)
    {
        if (HotFix.Replaces(501, this, matPath))
            return;
        opDict.Load(matPath, typeof(Material), _ => OnMaterialLoaded(matPath));
    }

    static bool IsLoading(AssetOperationHandle handle) => handle is { IsValid: true, IsDone: false };

    /// <summary>Returns the asset if it is loaded, otherwise null.</summary>
    T? GetLoaded<T>(string path)
        where T : Engine.Object =>
        opDict.TryGetValue(path, out AssetOperationHandle? handle) && handle.IsOk ? handle.AssetObject as T : null;

    void OnMaterialLoaded(string path)
    {
        if (GetLoaded<Material>(path) is null)
        {
            opDict.Release(path);
            setMaterialRecords.Remove(path);
            foreach (Renderer renderer in GetRenders(""))
                if (replacedMaterial.GetValueOrDefault(renderer) == path)
                    replacedMaterial.Remove(renderer);
        }
        else
            Trace("LoadMaterial success. matPath: {0}", path);
        ApplyPendingChanges(path);
    }

    /// <summary>Applies the pending changes of an asset after its load has succeeded or failed.</summary>
    void ApplyPendingChanges(string path)
    {
        List<SetMaterialRecord> changes = GetParamRecord(path);
        RemoveParamRecord(path);
        foreach (SetMaterialRecord record in changes)
            switch (record.type)
            {
                case MaterialOpType.None:
                    break;
                case MaterialOpType.Add:
                    RealAddMaterial(record);
                    break;
                case MaterialOpType.Remove:
                    RealRemoveMaterial(record);
                    break;
                case MaterialOpType.Replace:
                    RealReplaceMaterial(record);
                    break;
                default:
                    RealSetMaterialParam(record);
                    break;
            }
    }
}
