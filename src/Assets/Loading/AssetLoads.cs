using Ambrix.AssetBundles;

namespace VoskEngine;

/// <summary>Somebody's loads by the paths of their assets, as scripts see them. He has one of each, until he gives it back.</summary>
public static class AssetLoads
{
    /// <summary>The load of a path, which begins unless there is one. All may have been unloaded since, whoever had them.</summary>
    public static AssetOperationHandle Load(this Dictionary<string, AssetOperationHandle> loads, string path, Type type)
    {
        if (!loads.TryGetValue(path, out AssetOperationHandle? load) || !load.IsValid)
            loads[path] = load = AssetSystem.LoadAssetAsync(path, type);
        return load;
    }

    /// <summary>The same, and calls when it is done, unless it has been given back by then.</summary>
    public static void Load(
        this Dictionary<string, AssetOperationHandle> loads,
        string path,
        Type type,
        Action<AssetOperationHandle> listener
    )
    {
        AssetOperationHandle load = loads.Load(path, type);
        load.Completed += done =>
        {
            if (loads.GetValueOrDefault(path) == done)
                listener(done);
        };
    }

    public static void Release(this Dictionary<string, AssetOperationHandle> loads, string path)
    {
        if (loads.Remove(path, out AssetOperationHandle? load))
            load.Release();
    }

    public static void ReleaseAll(this Dictionary<string, AssetOperationHandle> loads)
    {
        foreach (AssetOperationHandle load in loads.Values)
            load.Release();
        loads.Clear();
    }
}
