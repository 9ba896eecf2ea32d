using Ambrix.AssetBundles;
using Engine;
using ScriptHost;

namespace VoskEngine;

// What is loaded, and the changes that wait for it.
public sealed partial class MaterialHelper
{
    /// <summary>One load for each material or texture that was asked for. It is held to the end.</summary>
    [NotStored]
    public Dictionary<string, AssetOperationHandle> opDict = [];

    /// <summary>The waiting changes, by the paths of the materials that they concern. Those under "" wait for all loads.</summary>
    [NotStored]
    public Dictionary<string, List<SetMaterialRecord>> setMaterialRecords = [];

    /// <summary>The paths of what is still being loaded.</summary>
    public List<string> loadingMat => [.. opDict.Where(static load => IsLoading(load.Value)).Select(static load => load.Key)];

    bool IsLoadingAny
    {
        get
        {
            foreach (AssetOperationHandle load in opDict.Values)
                if (IsLoading(load))
                    return true;
            return false;
        }
    }

    /// <summary>Whether a change of these materials has to wait.</summary>
    public bool NeedWaitForLoading(string matPath)
    {
        if (HotFix.Replaces(492, out bool result, this, matPath))
            return result;
        return matPath == "" ? IsLoadingAny : opDict.TryGetValue(matPath, out AssetOperationHandle? load) && IsLoading(load);
    }

    /// <summary>Lets a change wait.</summary>
    public void AddParamRecord(string matPath, SetMaterialRecord record)
    {
        if (HotFix.Replaces(473, this, matPath, record))
            return;
        if (!setMaterialRecords.TryGetValue(matPath, out List<SetMaterialRecord>? waiting))
            setMaterialRecords[matPath] = waiting = [];
        // Some values are set in every frame, and a load can take long.
        int same = waiting.FindLastIndex(other => record.Overrides(other));
        if (same >= 0)
            waiting.RemoveAt(same);
        waiting.Add(record);
    }

    /// <summary>The changes that are due once the material is there: its own, and with the last load those of all materials.</summary>
    public List<SetMaterialRecord> GetParamRecord(string matPath)
    {
        if (HotFix.Replaces(474, out List<SetMaterialRecord> result, this, matPath))
            return result;
        List<SetMaterialRecord> due = [.. setMaterialRecords.GetValueOrDefault(matPath) ?? []];
        if (matPath != "" && !IsLoadingAny)
            due.AddRange(setMaterialRecords.GetValueOrDefault("") ?? []);
        return due;
    }

    /// <summary>Drops the changes that <see cref="GetParamRecord"/> answers.</summary>
    public void RemoveParamRecord(string matPath)
    {
        if (HotFix.Replaces(475, this, matPath))
            return;
        setMaterialRecords.Remove(matPath);
        if (!IsLoadingAny)
            setMaterialRecords.Remove("");
    }

    /// <summary>Loads a material, unless that has been done, and makes the changes that wait for it.</summary>
    public void LoadMaterial(string matPath)
    {
        if (HotFix.Replaces(501, this, matPath))
            return;
        opDict.Load(matPath, typeof(Material), _ => OnMaterialLoaded(matPath));
    }

    static bool IsLoading(AssetOperationHandle load) => load is { IsValid: true, IsDone: false };

    /// <summary>The asset, if it has been loaded.</summary>
    T? Loaded<T>(string path)
        where T : Engine.Object =>
        opDict.TryGetValue(path, out AssetOperationHandle? load) && load.IsOk ? load.AssetObject as T : null;

    void OnMaterialLoaded(string path)
    {
        if (Loaded<Material>(path) is null)
        {
            opDict.Release(path);
            setMaterialRecords.Remove(path);
            foreach (Renderer renderer in GetRenders(""))
                if (replacedMaterial.GetValueOrDefault(renderer) == path)
                    replacedMaterial.Remove(renderer);
        }
        else
            Trace("LoadMaterial success. matPath: {0}", path);
        CatchUp(path);
    }

    /// <summary>Makes the changes that have waited for a load, whichever way it has ended.</summary>
    void CatchUp(string path)
    {
        List<SetMaterialRecord> due = GetParamRecord(path);
        RemoveParamRecord(path);
        foreach (SetMaterialRecord record in due)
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
