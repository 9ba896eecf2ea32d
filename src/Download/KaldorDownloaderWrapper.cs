using Engine;
using Kaldor;
using Debug = Engine.Debug;

namespace VOSKKaldor;

/// <summary>What a batch is made of.</summary>
public enum KaldorDownloaderType
{
    AllRes = 0,
    ResList = 1,
    Label = 2,
    Directory = 3,
}

/// <summary>
/// One resource package that scripts download: all of it, a list of files, a label or a folder. It has a batch made and started,
/// first when the package's list is there, and then at each <see cref="StartDownload"/>.
/// </summary>
[ScriptApi]
public sealed class KaldorDownloaderWrapper
{
    public BatchListenerStartHandler? onBatchStart;
    public BatchListenerEndHandler? onBatchEnd;
    public BatchListenerProgressHandler? onBatchProgress;

    /// <summary>Null before <see cref="KaldorManager.Init"/>.</summary>
    public KVEXDownloader? downloader
    {
        get => field ??= KVEX.Service.ObtainKVEXDownloader(kvexName, parentPath, subPath);
        set;
    }

    public KaldorDownloaderType type;
    public int kvexId;

    /// <summary>The larger one comes first, over all packages.</summary>
    public int priority;

    /// <summary>One file after the other.</summary>
    public bool isSequential;
    public string parentPath;
    public string subPath;
    public string kvexName;
    public string url = "";

    /// <summary>The latest batch; -2 before there is one.</summary>
    public int batchId = -2;
    bool isSubscribed;

    /// <param name="type">The name of a <see cref="KaldorDownloaderType"/>. Any other text means all files.</param>
    public KaldorDownloaderWrapper(
        int id,
        string type,
        int priority,
        string name,
        string parentPath,
        string subPath,
        bool isSequential
    )
    {
        kvexId = id;
        this.type = type switch
        {
            "ResList" => KaldorDownloaderType.ResList,
            "Label" => KaldorDownloaderType.Label,
            "Directory" => KaldorDownloaderType.Directory,
            _ => KaldorDownloaderType.AllRes,
        };
        this.priority = priority;
        this.parentPath = parentPath;
        this.subPath = subPath;
        kvexName = name;
        this.isSequential = isSequential;
    }

    /// <summary>The files to download. This and the next two hold something only while the type is theirs.</summary>
    public List<string>? resList
    {
        get => type == KaldorDownloaderType.ResList ? field : null;
        set
        {
            if (type == KaldorDownloaderType.ResList)
                field = value;
        }
    }

    public string label
    {
        get => type == KaldorDownloaderType.Label ? field : "";
        set
        {
            if (type == KaldorDownloaderType.Label)
                field = value;
        }
    } = "";

    public string directory
    {
        get => type == KaldorDownloaderType.Directory ? field : "";
        set
        {
            if (type == KaldorDownloaderType.Directory)
                field = value;
        }
    } = "";

    /// <summary>A batch keeps the handlers that were set when it was made.</summary>
    public void SetBatchStartCB(BatchListenerStartHandler? handler) => onBatchStart = handler;

    /// <inheritdoc cref="SetBatchStartCB"/>
    public void SetBatchEndCB(BatchListenerEndHandler? handler) => onBatchEnd = handler;

    /// <inheritdoc cref="SetBatchStartCB"/>
    public void SetProgressCB(BatchListenerProgressHandler? handler) => onBatchProgress = handler;

    /// <summary>Has the package's list fetched. When it is there, the download starts.</summary>
    /// <param name="url">The address of the list.</param>
    /// <param name="backupHosts">Other hosts that have the same.</param>
    /// <param name="diffPatchUrls">They are kept; whole files are fetched.</param>
    /// <param name="appBaseResJson">A list of what came with the application.</param>
    public void InitAndStart(string url, List<string>? backupHosts, List<string>? diffPatchUrls, string? appBaseResJson)
    {
        if (!HasDownloader())
            return;
        this.url = url;
        if (!isSubscribed)
        {
            downloader!.OnInitSuccess += StartFirst;
            downloader.OnInitFail += Fail;
            isSubscribed = true;
        }
        downloader!.Init(
            new()
            {
                url = url,
                backupHosts = backupHosts,
                diffPatchUrls = diffPatchUrls,
                appBaseResJson = appBaseResJson ?? "",
            }
        );
    }

    /// <summary>Makes a batch of what is wanted now and starts it. What is here already is not fetched again.</summary>
    public void StartDownload()
    {
        if (!HasDownloader())
            return;
        if (MakeBatch() is not { } id)
        {
            Debug.LogError("miss batch infomation");
            return;
        }
        if (id < 0)
        {
            Debug.LogError($"get batchid wrong {id}");
            return;
        }
        batchId = id;
        downloader!.SetPriority(id, priority, PriorityPolicy.POLICY_FIFO);
        downloader.RegisterBatchListener(
            id,
            new()
            {
                OnBatchStartHandler = onBatchStart,
                OnBatchProgressHandler = onBatchProgress,
                OnBatchEndHandler = onBatchEnd,
            }
        );
        downloader.StartDownload(id);
    }

    public bool IsInit() => downloader?.IsInited() == true;

    /// <summary>Hears no more of the package.</summary>
    internal void Leave()
    {
        if (!isSubscribed)
            return;
        downloader!.OnInitSuccess -= StartFirst;
        downloader.OnInitFail -= Fail;
        isSubscribed = false;
    }

    /// <summary>Null when it is not said what the batch is to be of.</summary>
    int? MakeBatch()
    {
        switch (type)
        {
            case KaldorDownloaderType.ResList when resList is null:
                Debug.LogError("no resList");
                return null;
            case KaldorDownloaderType.Label when string.IsNullOrEmpty(label):
                Debug.LogError("no label");
                return null;
            case KaldorDownloaderType.Directory when string.IsNullOrEmpty(directory):
                Debug.LogError("no directory");
                return null;
            case KaldorDownloaderType.ResList:
                return downloader!.CreateBatchByResList([.. resList!], isSequential);
            case KaldorDownloaderType.Label:
                return downloader!.CreateBatchByLabel(label, isSequential);
            case KaldorDownloaderType.Directory:
                return downloader!.CreateBatchByDirectory(directory, isSequential);
            default:
                return downloader!.CreateBatchByAllRes(isSequential);
        }
    }

    void StartFirst(KVEXResInfo[] added, KVEXResInfo[] deleted, KVEXResInfo[] modified) => StartDownload();

    static void Fail(int errorCode, string errorMsg) => Debug.LogError($"Downloader_OnInitFail {errorCode} {errorMsg}");

    bool HasDownloader()
    {
        if (downloader is null)
            Debug.LogError($"The package {kvexName} cannot be downloaded: KaldorManager.Init has to come before it.");
        return downloader is not null;
    }
}
