using Ambrix.AssetBundles;

namespace VoskEngine;

/// <summary>
/// Manages the loads of a single user in a dictionary whose keys are the paths of the assets. Each asset is loaded only once
/// until its load is released.
/// </summary>
public static class AssetLoads
{
    /// <summary>
    /// Returns the load of an asset. Starts a new load if there is none, or if the existing one was discarded because all
    /// assets were unloaded.
    /// </summary>
    public static AssetOperationHandle Load(this Dictionary<string, AssetOperationHandle> handles, string path, Type type)
    {
        if (!handles.TryGetValue(path, out AssetOperationHandle? handle) || !handle.IsValid)
            handles[path] = handle = AssetSystem.LoadAssetAsync(path, type);
        return handle;
    }

    /// <summary>
    /// Loads an asset and calls a listener when the load is done. The listener is not called if the load was released before.
    /// </summary>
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
