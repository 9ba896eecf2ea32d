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
    readonly BundleEntry[] files;
    readonly Type type;
    readonly bool all;
    readonly Task<Dictionary<BundleEntry, byte[]>> reading;
    Object[] assets = [];

    internal AssetBundleRequest(AssetBundle bundle, IEnumerable<BundleEntry> files, Type type, bool all)
    {
        this.bundle = bundle;
        this.files = [.. files];
        this.type = type;
        this.all = all;
        reading = Task.Run(() => this.files.ToDictionary(file => file, bundle.Read));
        reading.ContinueWith(_ => FinishingQueue.Add(Complete), TaskScheduler.Default);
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
                var found = bundle.Load(files, type, reading.Result);
                assets = [.. all ? found : found.Take(1)];
            }
        }
        catch (Exception e)
        {
            Debug.LogException(e, bundle);
        }
        Finish();
    }
}
