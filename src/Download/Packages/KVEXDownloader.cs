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
/// Downloads a resource package, whole or in parts. Everything happens in batches: one is made, started, perhaps paused and
/// started again, and tells its listener. Main thread only; the work is done in the background.
/// </summary>
[ScriptApi]
public sealed partial class KVEXDownloader
{
    readonly Package package;

    internal KVEXDownloader(Package package) => this.package = package;

    public event KVEXInitSuccessHandler? OnInitSuccess;
    public event KVEXInitFailHandler? OnInitFail;

    /// <summary>Files begin to wait for their download.</summary>
    public event GlobalDownloadAddQueue? OnGlobalDownloadAddQueue;

    /// <summary>How far all batches together are, ten times a second at most.</summary>
    public event GlobalDownloadProgress? OnGlobalDownloadProgress;

    /// <summary>No batch is under way any more.</summary>
    public event GlobalDownloadQueueEmpty? OnGlobalDownloadQueueEmpty;

    /// <summary>No batch is under way any more, and all files of the package are here.</summary>
    public event GlobalDownloadAllResSuccess? OnGlobalDownloadAllResSuccess;

    public int kvexId => package.Id;

    internal bool HearsProgress => OnGlobalDownloadProgress is not null;

    /// <summary>Fetches the list of the package's files. Then one of the two events of the start comes.</summary>
    public void Init(InitConfig config)
    {
        config.backupHosts ??= [];
        config.diffPatchUrls ??= [];
        config.incrementalPackUrls ??= [];
        Debug.Log("KVEXInterface Init " + JsonUtility.ToJson(config));
        // Somebody may go on with one that was released.
        package.Downloader ??= this;
        package.Init(config);
    }

    public bool IsInited() => package.IsInited;

    public bool IsIniting() => package.IsIniting;

    /// <summary>How many files are fetched at a time.</summary>
    public void SetMaxParallelCount(int count)
    {
        package.MaxParallelCount = Math.Max(1, count);
        DownloadQueue.Refresh();
    }

    /// <summary>For phones. It has no effect here.</summary>
    public void SetOnlyWifi(bool onlyWifi) { }

    /// <summary>How often a file is tried.</summary>
    public void SetRetryTime(int retryTime) => package.Tries = Math.Max(1, retryTime);

    /// <param name="speed">In bytes a second; 0 for no limit.</param>
    public void SetThrottleNetSpeed(long speed) => package.Limit.BytesPerSecond = speed;

    /// <summary>
    /// Has bundles downloaded into a store, where the asset system finds them, or into plain files again. What is in the store
    /// stays there.
    /// </summary>
    public void SetFileSystem(CppVirtualFileSystem? fileSystem)
    {
        package.SetStore(fileSystem);
        PatchManager patches = PatchManager.Instance;
        // In place of a former object of the same store, which may be closed.
        if (fileSystem is not null && patches._VFS != fileSystem && !patches._DlcVFS.ContainsValue(fileSystem))
            patches._DlcVFS[fileSystem.GetStorePath()] = fileSystem;
    }

    /// <summary>The same by number, of which there is only one: 0 for plain files.</summary>
    public void SetFileSystem(long none)
    {
        if (none != 0)
            throw new ArgumentException($"{none} is no store: a store is handed over itself, and 0 means none.");
        SetFileSystem(null);
    }

    /// <summary>Ends everything that is under way, and this object with it.</summary>
    public void Release()
    {
        package.Release();
        KVEX.Service.RemoveKvexDownloader(kvexId);
    }

    /// <summary>Raises the event that belongs to the end of a start.</summary>
    public void InvokeInitEvent(KVEXInitInfo info)
    {
        switch ((KVEXStatusEnum)info.status)
        {
            case KVEXStatusEnum.INIT_FAIL:
                OnInitFail?.Invoke(info.errorCode, info.errorMsg);
                break;
            case KVEXStatusEnum.INIT_SUCCESS:
                OnInitSuccess?.Invoke(InfosOf(info.added), InfosOf(info.deleted), InfosOf(info.modified));
                break;
        }
    }

    /// <summary>Raises the event that belongs to a report about the whole package.</summary>
    public void InvokeGlobalDownloadEvent(KVEXGlobalDownloadInfo info)
    {
        switch ((KVEXStatusEnum)info.what)
        {
            case KVEXStatusEnum.ADD_TO_DOWNLOAD_QUEUE:
                OnGlobalDownloadAddQueue?.Invoke(InfosOf(info.vec1));
                break;
            case KVEXStatusEnum.DOWNLOAD_PROGRESS:
                OnGlobalDownloadProgress?.Invoke(info.curBytes, info.totalBytes);
                break;
            case KVEXStatusEnum.DOWNLOAD_QUEUE_EMPTY:
                OnGlobalDownloadQueueEmpty?.Invoke(InfosOf(info.vec1), InfosOf(info.vec2), (int)info.curBytes, info.errorMsg);
                break;
            case KVEXStatusEnum.ALL_RES_DOWNLOAD_SUCCESS:
                OnGlobalDownloadAllResSuccess?.Invoke();
                break;
        }
    }

    KVEXResInfo[] InfosOf(int[] ranges) => RangeStrUtil.ResInfosFromRangeIndexList(kvexId, ranges);
}
