using Engine;
using Kaldor;
using Debug = Engine.Debug;

namespace VOSKKaldor;

/// <summary>Specifies which files of a package a batch contains.</summary>
public enum KaldorDownloaderType
{
    AllRes = 0,
    ResList = 1,
    Label = 2,
    Directory = 3,
}

/// <summary>
/// Downloads a resource package or a part of it: a list of files, a label or a directory. A batch is created and started when the
/// package's file list has been loaded, and again at each call of <see cref="StartDownload"/>.
/// </summary>
[ScriptApi]
public sealed class KaldorDownloaderWrapper
{
    public BatchListenerStartHandler? onBatchStart;
    public BatchListenerEndHandler? onBatchEnd;
    public BatchListenerProgressHandler? onBatchProgress;

    /// <summary>
    /// Gets or sets the downloader of the package. It is null before <see cref="KaldorManager.Init"/> is called.
    /// </summary>
    public KVEXDownloader? downloader
    {
        get => field ??= KVEX.Service.ObtainKVEXDownloader(kvexName, parentPath, subPath);
        set;
    }

    public KaldorDownloaderType type;
    public int kvexId;

    /// <summary>The priority among the batches of all packages. Batches with higher values are downloaded first.</summary>
    public int priority;

    /// <summary>Whether the files are downloaded one after the other.</summary>
    public bool isSequential;
    public string parentPath;
    public string subPath;
    public string kvexName;
    public string url = "";

    /// <summary>The ID of the latest batch, or -2 if there is none.</summary>
    public int batchId = -2;
    bool isSubscribed;

    /// <param name="type">The name of a <see cref="KaldorDownloaderType"/>. Any other text selects all files.</param>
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

    /// <summary>Gets or sets the files to download. Always null unless the type is "ResList".</summary>
    public List<string>? resList
    {
        get => type == KaldorDownloaderType.ResList ? field : null;
        set
        {
            if (type == KaldorDownloaderType.ResList)
                field = value;
        }
    }

    /// <summary>Gets or sets the label of the files to download. Always empty unless the type is "Label".</summary>
    public string label
    {
        get => type == KaldorDownloaderType.Label ? field : "";
        set
        {
            if (type == KaldorDownloaderType.Label)
                field = value;
        }
    } = "";

    /// <summary>Gets or sets the directory to download. Always empty unless the type is "Directory".</summary>
    public string directory
    {
        get => type == KaldorDownloaderType.Directory ? field : "";
        set
        {
            if (type == KaldorDownloaderType.Directory)
                field = value;
        }
    } = "";

    /// <summary>Sets the handler for the start of batches. Batches that were started earlier keep their handler.</summary>
    public void SetBatchStartCB(BatchListenerStartHandler? handler) => onBatchStart = handler;

    /// <summary>Sets the handler for the end of batches. Batches that were started earlier keep their handler.</summary>
    public void SetBatchEndCB(BatchListenerEndHandler? handler) => onBatchEnd = handler;

    /// <summary>Sets the handler for the progress of batches. Batches that were started earlier keep their handler.</summary>
    public void SetProgressCB(BatchListenerProgressHandler? handler) => onBatchProgress = handler;

    /// <summary>Loads the file list of the package and then starts the download.</summary>
    /// <param name="url">The address of the file list.</param>
    /// <param name="backupHosts">Other hosts with the same files.</param>
    /// <param name="diffPatchUrls">
    /// Addresses of patches. They are stored but not used, because complete files are downloaded.
    /// </param>
    /// <param name="appBaseResJson">The files that were installed with the application, in the format of the file list.</param>
    public void InitAndStart(string url, List<string>? backupHosts, List<string>? diffPatchUrls, string? appBaseResJson)
    {
        if (!HasDownloader())
            return;
        this.url = url;
        if (!isSubscribed)
        {
            downloader!.OnInitSuccess += StartAfterInit;
            downloader.OnInitFail += LogInitError;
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

    /// <summary>Creates a batch of the selected files and starts it. Existing files are not downloaded again.</summary>
    public void StartDownload()
    {
        if (!HasDownloader())
            return;
        if (CreateBatch() is not { } id)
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

    /// <summary>Stops listening to the events of the package.</summary>
    internal void Unsubscribe()
    {
        if (!isSubscribed)
            return;
        downloader!.OnInitSuccess -= StartAfterInit;
        downloader.OnInitFail -= LogInitError;
        isSubscribed = false;
    }

    /// <summary>
    /// Creates a batch and returns its ID, or -1 if no files match. An empty list of files creates an empty batch. Returns null
    /// if the selection is missing.
    /// </summary>
    int? CreateBatch()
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

    void StartAfterInit(KVEXResInfo[] added, KVEXResInfo[] deleted, KVEXResInfo[] modified) => StartDownload();

    static void LogInitError(int errorCode, string errorMsg) => Debug.LogError($"Downloader_OnInitFail {errorCode} {errorMsg}");

    bool HasDownloader()
    {
        if (downloader is null)
            Debug.LogError($"Cannot download the package {kvexName}: call KaldorManager.Init first.");
        return downloader is not null;
    }
}
