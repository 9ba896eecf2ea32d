using Engine;
using Debug = Engine.Debug;

namespace Kaldor;

/// <summary>Provides access to the service for resource packages.</summary>
[ScriptApi]
public static class KVEX
{
    public static KVEXService Service { get; } = new();
}

/// <summary>Creates and manages the downloaders of resource packages. <see cref="Init"/> must be called first.</summary>
[ScriptApi]
public sealed class KVEXService
{
    readonly HashSet<Package> packages = [];
    KvexDependend? applicationInfo;

    public void Init(KvexDependend applicationInfo)
    {
        if (!applicationInfo.CheckParam())
        {
            Debug.LogError("depend param error:" + JsonUtility.ToJson(applicationInfo));
            return;
        }
        this.applicationInfo = applicationInfo;
        _ = DownloadLoom.Instance;
        DownloadLog.ReportHandler = applicationInfo.reportEventHandler;
    }

    /// <summary>
    /// Returns the downloader of a package, and creates it if necessary. Returns null before <see cref="Init"/> is called.
    /// </summary>
    public KVEXDownloader? ObtainKVEXDownloader(string name, string parentPath, string subPath)
    {
        if (applicationInfo is null)
        {
            Debug.Log("Please call IKVEXService.Init() first");
            return null;
        }
        var package = Package.GetOrCreate(name, parentPath, subPath);
        Debug.Log($"-=-=- taskKey{package.Id}");
        packages.Add(package);
        return package.Downloader ??= new(package);
    }

    /// <summary>
    /// Stops the downloads of a package. Its downloader is kept and returned again by <see cref="ObtainKVEXDownloader"/>.
    /// </summary>
    public void ReleaseKVEXDownloader(string name, string parentPath, string subPath) =>
        Package.GetOrCreate(name, parentPath, subPath).Release();

    /// <summary>Removes a downloader. <see cref="ObtainKVEXDownloader"/> then creates a new one for the package.</summary>
    public void RemoveKvexDownloader(long id)
    {
        if (Package.Find(id) is { } package && packages.Remove(package))
            package.Downloader = null;
    }

    public void PauseAllKVEXDownloaders()
    {
        foreach (Package package in packages)
            package.PauseBatches(-1);
    }

    /// <summary>Sets the lowest level that is logged.</summary>
    public void SetLogLevel(LogPriority level) => DownloadLog.Level = level;

    /// <summary>Sets the listener of a batch and replaces the previous one. Null is ignored.</summary>
    public void RegisterKvexBatchListener(long id, int batchId, BatchListener? listener)
    {
        if (listener is not null && Package.Find(id)?.FindBatch(batchId) is { } batch)
            batch.Listener = listener;
    }

    public void UnregisterKvexBatchListener(long id, int batchId)
    {
        if (Package.Find(id)?.FindBatch(batchId) is { } batch)
            batch.Listener = null;
    }
}
