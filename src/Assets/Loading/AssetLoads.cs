using Ambrix.AssetBundles;

namespace VoskEngine;

/// <summary>
/// Manages the loads of one user in a dictionary with the paths of the assets. The dictionary contains at most one load for each
/// path, until it is released.
/// </summary>
public static class AssetLoads
{
    /// <summary>Returns the load of a path. Starts it if there is none, or if all assets were unloaded since.</summary>
    public static AssetOperationHandle Load(this Dictionary<string, AssetOperationHandle> loads, string path, Type type)
    {
        if (!loads.TryGetValue(path, out AssetOperationHandle? load) || !load.IsValid)
            loads[path] = load = AssetSystem.LoadAssetAsync(path, type);
        return load;
    }

    /// <summary>Loads a path and calls a listener when the load is done, unless it was released before.</summary>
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
