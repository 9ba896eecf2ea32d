using Engine;
using Kaldor;
using Debug = Engine.Debug;

namespace VOSKKaldor;

/// <summary>
/// Where scripts download what the game needs: whole resource packages, parts of them, and single files. <see cref="Init"/> comes
/// first, then a downloader for each package. Main thread only.
/// </summary>
[ScriptApi]
public static class KaldorManager
{
    static readonly Dictionary<int, KaldorDownloaderWrapper> map = [];

    /// <param name="serverRegion">"CN", "VA" or "SG"; any other text means "CN".</param>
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

    /// <summary>The downloader of a package. One that is there stays as it is, whatever else is asked for now.</summary>
    /// <param name="type">"AllRes", "ResList", "Label" or "Directory".</param>
    /// <param name="priority">The larger one comes first, over all packages.</param>
    /// <param name="parentPath">The folder that the package's own is in, or a folder in that of all downloads.</param>
    /// <param name="isSequential">One file after the other.</param>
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
        if (map.TryGetValue(id, out var known))
        {
            Debug.Log($"[KvxeC#] InitDownloader kvexId:({id}) already exists");
            return known;
        }
        return map[id] = new(id, type, priority, name, parentPath, subPath, isSequential);
    }

    /// <summary>Ends what a package is doing and forgets its downloader. The files stay.</summary>
    public static void ReleaseDownloader(int id)
    {
        if (Find(id, nameof(ReleaseDownloader)) is not { } wrapper)
            return;
        wrapper.Leave();
        KVEX.Service.ReleaseKVEXDownloader(wrapper.kvexName, wrapper.parentPath, wrapper.subPath);
        map.Remove(id);
    }

    public static KaldorDownloaderWrapper? GetDownloaderWrapper(int id) => Find(id, nameof(GetDownloaderWrapper));

    public static KVEXDownloader? GetKernelDownloader(int id) => Find(id, nameof(GetKernelDownloader))?.downloader;

    /// <summary>Sets who hears of the starts of the batches that are made from now on.</summary>
    public static void SetStartCB(int id, BatchListenerStartHandler? handler) =>
        Find(id, nameof(SetStartCB))?.SetBatchStartCB(handler);

    /// <summary>Sets who hears of the ends of the batches that are made from now on.</summary>
    public static void SetEndCB(int id, BatchListenerEndHandler? handler) => Find(id, nameof(SetEndCB))?.SetBatchEndCB(handler);

    /// <summary>Sets who hears how far the batches are that are made from now on.</summary>
    public static void SetProgressCB(int id, BatchListenerProgressHandler? handler) =>
        Find(id, nameof(SetProgressCB))?.SetProgressCB(handler);

    /// <summary>
    /// Downloads what the package's downloader is set to. The first time the package's list is fetched before, and again after the server
    /// has not given a file as the list has it; the addresses serve for that.
    /// </summary>
    /// <param name="url">The address of the list.</param>
    /// <param name="backupHosts">Other hosts that have the same.</param>
    /// <param name="diffPatchUrls">They are kept; whole files are fetched.</param>
    /// <param name="appBaseResJson">A list of what came with the application.</param>
    public static void StartDownload(
        int id,
        string url,
        List<string>? backupHosts,
        List<string>? diffPatchUrls,
        string? appBaseResJson
    )
    {
        if (Find(id, nameof(StartDownload)) is not { } wrapper)
            return;
        if (wrapper.IsInit())
            wrapper.StartDownload();
        else
            wrapper.InitAndStart(url, backupHosts, diffPatchUrls, appBaseResJson);
    }

    /// <summary>The number of a package, whether it has a downloader or not.</summary>
    public static int GetKvexID(string name, string parentPath, string subPath) => Package.Obtain(name, parentPath, subPath).Id;

    /// <summary>Has the callbacks run that wait for the next frame, for scripts that block until a download has come.</summary>
    public static void SyncUpdate() => Reports.Run();

    /// <summary>Makes a task for one file, which is then to be started.</summary>
    /// <param name="savepath">The folder for the file, or its whole path, which then ends with the name.</param>
    public static DownloadTask CreateSingleTask(string url, string name, string savepath) =>
        Download.Service.CreateTask(
            new()
            {
                URL = url,
                Name = name,
                SavePath = savepath,
            }
        );

    static KaldorDownloaderWrapper? Find(int id, string operation)
    {
        if (map.TryGetValue(id, out var wrapper))
            return wrapper;
        Debug.Log($"[KvxeC#] {operation} kvexId:({id}) not exists");
        return null;
    }
}
