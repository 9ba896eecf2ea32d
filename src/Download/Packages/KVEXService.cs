using Engine;
using Debug = Engine.Debug;

namespace Kaldor;

/// <summary>Scripts find the service for resource packages here.</summary>
[ScriptApi]
public static class KVEX
{
    public static KVEXService Service { get; } = new();
}

/// <summary>Hands out the downloader of each resource package, once it knows for whom.</summary>
[ScriptApi]
public sealed class KVEXService
{
    readonly HashSet<Package> packages = [];
    KvexDependend? depend;

    public void Init(KvexDependend depend)
    {
        if (!depend.CheckParam())
        {
            Debug.LogError("depend param error:" + JsonUtility.ToJson(depend));
            return;
        }
        this.depend = depend;
        _ = DownloadLoom.Instance;
        DownloadLog.Reported = depend.reportEventHandler;
    }

    /// <summary>The one downloader of a package; null before <see cref="Init"/>.</summary>
    public KVEXDownloader? ObtainKVEXDownloader(string name, string parentPath, string subPath)
    {
        if (depend is null)
        {
            Debug.Log("Please call IKVEXService.Init() first");
            return null;
        }
        var package = Package.Obtain(name, parentPath, subPath);
        Debug.Log($"-=-=- taskKey{package.Id}");
        packages.Add(package);
        return package.Downloader ??= new(package);
    }

    /// <summary>Ends what a package is doing. Its downloader stays, for whoever obtains the package again.</summary>
    public void ReleaseKVEXDownloader(string name, string parentPath, string subPath) =>
        Package.Obtain(name, parentPath, subPath).Release();

    /// <summary>Forgets a downloader: who obtains the package again gets a new one.</summary>
    public void RemoveKvexDownloader(long id)
    {
        if (Package.Find(id) is { } package && packages.Remove(package))
            package.Downloader = null;
    }

    public void PauseAllKVEXDownloaders()
    {
        foreach (Package package in packages)
            package.Pause(-1);
    }

    /// <summary>What matters less than this does not come into the log.</summary>
    public void SetLogLevel(LogPriority level) => DownloadLog.Level = level;

    /// <summary>Has a batch tell how it goes, in place of who heard it before.</summary>
    public void RegisterKvexBatchListener(long id, int batchId, BatchListener? listener)
    {
        if (listener is not null && Package.Find(id)?.BatchOf(batchId) is { } batch)
            batch.Listener = listener;
    }

    public void UnregisterKvexBatchListener(long id, int batchId)
    {
        if (Package.Find(id)?.BatchOf(batchId) is { } batch)
            batch.Listener = null;
    }
}
