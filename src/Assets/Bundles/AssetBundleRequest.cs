namespace Engine;

/// <summary>
/// Assets of a bundle whose files are read in the background; the assets are then made on the main thread. When the bundle is closed
/// before that, there are none: others that they need may be gone too.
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

    /// <summary>The asset that was asked for, or null. Asking early waits for it.</summary>
    public Object? asset => allAssets.FirstOrDefault();

    /// <summary>All assets that were asked for. Asking early waits for them.</summary>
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
