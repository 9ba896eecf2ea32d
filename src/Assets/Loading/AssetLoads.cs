using Ambrix.AssetBundles;

namespace VoskEngine;

/// <summary>
/// Manages the loads of one user in a dictionary with the paths of the assets. The dictionary contains at most one load for each
/// path, until it is released.
/// </summary>
public static class AssetLoads
{
    /// <summary>Returns the load of a path. Starts it if there is none, or if all assets were unloaded since.</summary>
    public static AssetOperationHandle Load(this Dictionary<string, AssetOperationHandle> handles, string path, Type type)
    {
        if (!handles.TryGetValue(path, out AssetOperationHandle? handle) || !handle.IsValid)
            handles[path] = handle = AssetSystem.LoadAssetAsync(path, type);
        return handle;
    }

    /// <summary>Loads a path and calls a listener when the load is done, unless it was released before.</summary>
    public static void Load(
        this Dictionary<string, AssetOperationHandle> handles,
        string path,
        Type type,
        Action<AssetOperationHandle> listener
    )
    {
        AssetOperationHandle handle = handles.Load(path, type);
        handle.Completed += completedHandle =>
        {
            if (handles.GetValueOrDefault(path) == completedHandle)
                listener(completedHandle);
        };
    }

    public static void Release(this Dictionary<string, AssetOperationHandle> handles, string path)
    {
        if (handles.Remove(path, out AssetOperationHandle? handle))
            handle.Release();
    }

    public static void ReleaseAll(this Dictionary<string, AssetOperationHandle> handles)
    {
        foreach (AssetOperationHandle handle in handles.Values)
            handle.Release();
        handles.Clear();
    }
}
