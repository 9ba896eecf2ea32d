using Engine;
using Kaldor;
using Debug = Engine.Debug;

namespace VOSKKaldor;

/// <summary>
/// Downloads resource packages, parts of packages, and single files. Scripts call <see cref="Init"/> first, and then create a
/// downloader for each package. All methods must be called on the main thread.
/// </summary>
[ScriptApi]
public static class KaldorManager
{
    static readonly Dictionary<int, KaldorDownloaderWrapper> downloaders = [];

    /// <param name="serverRegion">The region of the servers: "CN", "VA" or "SG". Any other text selects "CN".</param>
    public static void Init(string appId, string appChannel, string deviceId, string serverRegion, string downloadSetting)
    {
        KVEX.Service.Init(
            new()
            {
                appId = appId,
                appChannel = appChannel,
                deviceId = deviceId,
                serverRegion = serverRegion switch
                {
                    "VA" => ServerRegion.VA,
                    "SG" => ServerRegion.SG,
                    _ => ServerRegion.CN,
                },
                downloadSetting = downloadSetting,
            }
        );
        KVEX.Service.SetLogLevel(LogPriority.VERBOSE);
    }

    /// <summary>
    /// Returns the downloader of a package, and creates it if necessary. An existing downloader is returned unchanged, even if
    /// the arguments differ.
    /// </summary>
    /// <param name="type">The selection of files: "AllRes", "ResList", "Label" or "Directory".</param>
    /// <param name="priority">
    /// The priority among the batches of all packages. Batches with higher values are downloaded first.
    /// </param>
    /// <param name="parentPath">
    /// The directory in which the package's directory is located. A relative path starts in the default download directory.
    /// </param>
    /// <param name="isSequential">Whether the files are downloaded one after the other.</param>
    public static KaldorDownloaderWrapper CreateDownloader(
        string type,
        int priority,
        string name,
        string parentPath,
        string subPath,
        bool isSequential
    )
    {
        int id = GetKvexID(name, parentPath, subPath);
        if (downloaders.TryGetValue(id, out var existing))
        {
            Debug.Log($"[KvxeC#] InitDownloader kvexId:({id}) already exists");
            return existing;
        }
        return downloaders[id] = new(id, type, priority, name, parentPath, subPath, isSequential);
    }

    /// <summary>Stops the downloads of a package and removes its downloader. The files are kept.</summary>
    public static void ReleaseDownloader(int id)
    {
        if (FindWrapper(id, nameof(ReleaseDownloader)) is not { } wrapper)
            return;
        wrapper.Unsubscribe();
        KVEX.Service.ReleaseKVEXDownloader(wrapper.kvexName, wrapper.parentPath, wrapper.subPath);
        downloaders.Remove(id);
    }

    public static KaldorDownloaderWrapper? GetDownloaderWrapper(int id) => FindWrapper(id, nameof(GetDownloaderWrapper));

    public static KVEXDownloader? GetKernelDownloader(int id) => FindWrapper(id, nameof(GetKernelDownloader))?.downloader;

    /// <summary>Sets the handler for the start of a package's batches. It applies to batches that are started later.</summary>
    public static void SetStartCB(int id, BatchListenerStartHandler? handler) =>
        FindWrapper(id, nameof(SetStartCB))?.SetBatchStartCB(handler);

    /// <summary>Sets the handler for the end of a package's batches. It applies to batches that are started later.</summary>
    public static void SetEndCB(int id, BatchListenerEndHandler? handler) =>
        FindWrapper(id, nameof(SetEndCB))?.SetBatchEndCB(handler);

    /// <summary>Sets the handler for the progress of a package's batches. It applies to batches that are started later.</summary>
    public static void SetProgressCB(int id, BatchListenerProgressHandler? handler) =>
        FindWrapper(id, nameof(SetProgressCB))?.SetProgressCB(handler);

    /// <summary>
    /// Starts the download that is configured in the package's downloader. The file list is loaded first if this has not
    /// happened yet, or if a failed download has shown that the list is outdated.
    /// </summary>
    /// <param name="url">The address of the file list.</param>
    /// <param name="backupHosts">Other hosts with the same files.</param>
    /// <param name="diffPatchUrls">
    /// Addresses of patches. They are stored but not used, because complete files are downloaded.
    /// </param>
    /// <param name="appBaseResJson">The files that were installed with the application, in the format of the file list.</param>
    public static void StartDownload(
        int id,
        string url,
        List<string>? backupHosts,
        List<string>? diffPatchUrls,
        string? appBaseResJson
    )
    {
        if (FindWrapper(id, nameof(StartDownload)) is not { } wrapper)
            return;
        if (wrapper.IsInit())
            wrapper.StartDownload();
        else
            wrapper.InitAndStart(url, backupHosts, diffPatchUrls, appBaseResJson);
    }

    /// <summary>Returns the ID of a package. The package does not need to have a downloader.</summary>
    public static int GetKvexID(string name, string parentPath, string subPath) =>
        Package.GetOrCreate(name, parentPath, subPath).Id;

    /// <summary>
    /// Runs the callbacks that wait for the next frame. Intended for scripts that block until a download is finished.
    /// </summary>
    public static void SyncUpdate() => CallbackQueue.Run();

    /// <summary>Creates a task that downloads a single file. The caller must start the task.</summary>
    /// <param name="savepath">The directory for the file, or its full path, which must end with the name.</param>
    public static DownloadTask CreateSingleTask(string url, string name, string savepath) =>
        Download.Service.CreateTask(
            new()
            {
                URL = url,
                Name = name,
                SavePath = savepath,
            }
        );

    static KaldorDownloaderWrapper? FindWrapper(int id, string operation)
    {
        if (downloaders.TryGetValue(id, out var wrapper))
            return wrapper;
        Debug.Log($"[KvxeC#] {operation} kvexId:({id}) not exists");
        return null;
    }
}
