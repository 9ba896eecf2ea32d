namespace Engine;

/// <summary>
/// An operation that loads assets from a bundle. Files are read in the background, then the assets are created on the main
/// thread. If the bundle is closed before that, no assets are created, because other bundles that they need may be closed as
/// well.
/// </summary>
[ScriptApi]
public sealed class AssetBundleRequest : AsyncOperation
{
    readonly AssetBundle bundle;
    readonly BundleEntry[] entries;
    readonly Type type;
    readonly bool isAll;
    readonly Task<Dictionary<BundleEntry, byte[]>> readTask;
    Object[] assets = [];

    internal AssetBundleRequest(AssetBundle bundle, IEnumerable<BundleEntry> entries, Type type, bool isAll)
    {
        this.bundle = bundle;
        this.entries = [.. entries];
        this.type = type;
        this.isAll = isAll;
        readTask = Task.Run(() => this.entries.ToDictionary(entry => entry, bundle.Read));
        readTask.ContinueWith(_ => CompletionQueue.Add(Complete), TaskScheduler.Default);
    }

    /// <summary>Gets the requested asset, or null if there is none. Waits for the operation if it is not done yet.</summary>
    public Object? asset => allAssets.FirstOrDefault();

    /// <summary>Gets all requested assets. Waits for the operation if it is not done yet.</summary>
    public Object[] allAssets
    {
        get
        {
            Complete();
            return assets;
        }
    }

    void Complete()
    {
        if (isDone)
            return;
        try
        {
            if (bundle.Exists())
            {
                var loadedAssets = bundle.Load(entries, type, readTask.Result);
                assets = [.. isAll ? loadedAssets : loadedAssets.Take(1)];
            }
        }
        catch (Exception e)
        {
            Debug.LogException(e, bundle);
        }
        Finish();
    }
}
