using Ambrix.AssetBundles;
using Engine;
using Debug = Engine.Debug;

namespace Kaldor;

public enum PriorityPolicy
{
    POLICY_FIFO = 0,
    POLICY_LIFO = 1,
}

public delegate void KVEXInitSuccessHandler(KVEXResInfo[] addResList, KVEXResInfo[] deleteResList, KVEXResInfo[] modifyResList);

public delegate void KVEXInitFailHandler(int errorCode, string errorMsg);

public delegate void GlobalDownloadAddQueue(KVEXResInfo[] list);

public delegate void GlobalDownloadProgress(long curBytes, long totalBytes);

public delegate void GlobalDownloadQueueEmpty(KVEXResInfo[] successList, KVEXResInfo[] unfinishedList, int status, string errMsg);

public delegate void GlobalDownloadAllResSuccess();

/// <summary>
/// Downloads a resource package, completely or in parts. Files are downloaded in batches, which can be started and paused
/// repeatedly and report to their listeners. All methods must be called on the main thread; the downloads run in the background.
/// </summary>
[ScriptApi]
public sealed partial class KVEXDownloader
{
    readonly Package package;

    internal KVEXDownloader(Package package) => this.package = package;

    public event KVEXInitSuccessHandler? OnInitSuccess;
    public event KVEXInitFailHandler? OnInitFail;

    /// <summary>Raised when a started batch adds files to the download queue.</summary>
    public event GlobalDownloadAddQueue? OnGlobalDownloadAddQueue;

    /// <summary>Raised with the combined progress of the package's batches, up to ten times per second.</summary>
    public event GlobalDownloadProgress? OnGlobalDownloadProgress;

    /// <summary>Raised when the last running batch of the package has ended.</summary>
    public event GlobalDownloadQueueEmpty? OnGlobalDownloadQueueEmpty;

    /// <summary>Raised when the last running batch has ended and all files of the package have been downloaded.</summary>
    public event GlobalDownloadAllResSuccess? OnGlobalDownloadAllResSuccess;

    public int kvexId => package.Id;

    internal bool HasProgressListener => OnGlobalDownloadProgress is not null;

    /// <summary>
    /// Loads the list of the package's files. Afterwards, <see cref="OnInitSuccess"/> or <see cref="OnInitFail"/> is raised.
    /// </summary>
    public void Init(InitConfig config)
    {
        config.backupHosts ??= [];
        config.diffPatchUrls ??= [];
        config.incrementalPackUrls ??= [];
        Debug.Log("KVEXInterface Init " + JsonUtility.ToJson(config));
        // A downloader can be used again after its release.
        package.Downloader ??= this;
        package.Init(config);
    }

    public bool IsInited() => package.IsInited;

    public bool IsIniting() => package.IsIniting;

    /// <summary>Sets the maximum number of concurrent downloads of this package.</summary>
    public void SetMaxParallelCount(int count)
    {
        package.MaxParallelCount = Math.Max(1, count);
        DownloadQueue.Refresh();
    }

    /// <summary>Has no effect on this platform.</summary>
    public void SetOnlyWifi(bool onlyWifi) { }

    /// <summary>
    /// Sets the maximum number of attempts for each file at its main address. Backup hosts always get three attempts. An
    /// attempt that receives new data restarts the count.
    /// </summary>
    public void SetRetryTime(int retryTime) => package.MaxAttempts = Math.Max(1, retryTime);

    /// <param name="speed">The maximum speed in bytes per second, or 0 for no limit.</param>
    public void SetThrottleNetSpeed(long speed) => package.Limit.BytesPerSecond = speed;

    /// <summary>
    /// Sets the store into which asset bundles are downloaded, and from which the asset system loads them. Null selects plain
    /// files. The content of the previous store is kept.
    /// </summary>
    public void SetFileSystem(CppVirtualFileSystem? fileSystem)
    {
        package.SetStore(fileSystem);
        PatchManager patches = PatchManager.Instance;
        // Replace an earlier object for the same store, which may be closed.
        if (fileSystem is not null && patches._VFS != fileSystem && !patches._DlcVFS.ContainsValue(fileSystem))
            patches._DlcVFS[fileSystem.GetStorePath()] = fileSystem;
    }

    /// <summary>Selects plain files. The only valid argument is 0; a store is passed as an object.</summary>
    public void SetFileSystem(long handle)
    {
        if (handle != 0)
            throw new ArgumentException($"{handle} is not a valid store. Pass a store object, or 0 for plain files.");
        SetFileSystem(null);
    }

    /// <summary>Stops all downloads of the package and removes this downloader.</summary>
    public void Release()
    {
        package.Release();
        KVEX.Service.RemoveKvexDownloader(kvexId);
    }

    /// <summary>Raises <see cref="OnInitSuccess"/> or <see cref="OnInitFail"/>, depending on the status.</summary>
    public void InvokeInitEvent(KVEXInitInfo info)
    {
        switch ((KVEXStatusEnum)info.status)
        {
            case KVEXStatusEnum.INIT_FAIL:
                OnInitFail?.Invoke(info.errorCode, info.errorMsg);
                break;
            case KVEXStatusEnum.INIT_SUCCESS:
                OnInitSuccess?.Invoke(ToResInfos(info.added), ToResInfos(info.deleted), ToResInfos(info.modified));
                break;
        }
    }

    /// <summary>Raises the event that matches a report about the whole package.</summary>
    public void InvokeGlobalDownloadEvent(KVEXGlobalDownloadInfo info)
    {
        switch ((KVEXStatusEnum)info.what)
        {
            case KVEXStatusEnum.ADD_TO_DOWNLOAD_QUEUE:
                OnGlobalDownloadAddQueue?.Invoke(ToResInfos(info.vec1));
                break;
            case KVEXStatusEnum.DOWNLOAD_PROGRESS:
                OnGlobalDownloadProgress?.Invoke(info.curBytes, info.totalBytes);
                break;
            case KVEXStatusEnum.DOWNLOAD_QUEUE_EMPTY:
                OnGlobalDownloadQueueEmpty?.Invoke(
                    ToResInfos(info.vec1),
                    ToResInfos(info.vec2),
                    (int)info.curBytes,
                    info.errorMsg
                );
                break;
            case KVEXStatusEnum.ALL_RES_DOWNLOAD_SUCCESS:
                OnGlobalDownloadAllResSuccess?.Invoke();
                break;
        }
    }

    KVEXResInfo[] ToResInfos(int[] ranges) => RangeStrUtil.ResInfosFromRangeIndexList(kvexId, ranges);
}
