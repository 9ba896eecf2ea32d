using Debug = Engine.Debug;

namespace Kaldor;

// Methods for batches. The methods that create a batch return its ID, or a negative number if there are no files for it.
public sealed partial class KVEXDownloader
{
    /// <param name="is_sequential">Whether the files are downloaded one after the other, in the order of the file list.</param>
    public int CreateBatchByAllRes(bool is_sequential) => package.CreateBatch(package.Resources?.All, is_sequential);

    public int CreateBatchByLabel(string label, bool isSequential) => CreateNonEmptyBatch(GetFilesByLabel(label), isSequential);

    public int CreateBatchByDirectory(string directory, bool isSequential) =>
        CreateNonEmptyBatch(GetFilesInDirectory(directory), isSequential);

    public int CreateBatchByResList(string[] paths, bool isSequential) =>
        CreateBatchFromList(paths, FindResources(paths), isSequential);

    /// <summary>Creates and starts a batch with all files of the package.</summary>
    public int DownloadAllRes(BatchListener? listener, bool isSequential) =>
        StartBatch(CreateBatchByAllRes(isSequential), listener);

    public int DownloadResList(string[] paths, BatchListener? listener, bool isSequential) =>
        StartBatch(CreateBatchByResList(paths, isSequential), listener);

    public int DownloadResList(KVEXResInfo[] resInfos, BatchListener? listener, bool isSequential) =>
        StartBatch(CreateBatchFromList(resInfos, FindResources(resInfos), isSequential), listener);

    public int DownloadResInDirectory(string directory, BatchListener? listener, bool isSequential) =>
        StartBatch(CreateBatchByDirectory(directory, isSequential), listener);

    public int DownloadByLabel(string label, BatchListener? listener, bool isSequential) =>
        StartBatch(CreateBatchByLabel(label, isSequential), listener);

    /// <summary>Sets the listener of a batch and replaces the previous one. Null is ignored.</summary>
    public void RegisterBatchListener(int batchId, BatchListener? listener) =>
        KVEX.Service.RegisterKvexBatchListener(kvexId, batchId, listener);

    public void UnregisterBatchListener(int batchId) => KVEX.Service.UnregisterKvexBatchListener(kvexId, batchId);

    /// <param name="priority">
    /// The priority among the batches of all packages. Batches with higher values are downloaded first.
    /// </param>
    /// <param name="policy">Whether the batch is placed after or before running batches with the same priority.</param>
    public void SetPriority(int batchId, int priority, PriorityPolicy policy)
    {
        if (package.FindBatch(batchId) is { } batch)
            DownloadQueue.SetPriority(batch, priority, policy);
    }

    /// <summary>Starts a batch, or all batches if the ID is -1. Existing files are not downloaded again.</summary>
    public void StartDownload(int batchId) => package.StartBatches(batchId);

    /// <summary>Pauses a batch, or all batches if the ID is -1. The next start continues the downloads.</summary>
    public void PauseDownload(int batchId) => package.PauseBatches(batchId);

    /// <summary>
    /// Returns the ID of the running batch that comes first in the download queue, or -1 if no batch is running.
    /// </summary>
    public int GetDownloadingBatchId() => DownloadQueue.GetRunningBatches(package) is [var first, ..] ? first.Id : -1;

    /// <summary>Returns the IDs of the running batches, in the order in which they are downloaded.</summary>
    public List<int> GetDownloadingBatchSequence() => [.. DownloadQueue.GetRunningBatches(package).Select(batch => batch.Id)];

    public KVEXBatchDownloadInfo GetKVEXBatchDownloadInfo(int batchId) =>
        package.FindBatch(batchId) is { } batch
            ? new()
            {
                kvexId = kvexId,
                batchId = batchId,
                curBytes = batch.ReceivedBytes,
                totalBytes = batch.TotalBytes,
            }
            : default;

    /// <summary>Deletes all files that belong to no batch.</summary>
    public void ClearResNotInBatch() => package.DeleteFilesWithoutBatch();

    int CreateNonEmptyBatch(Resource[] files, bool isSequential) =>
        files.Length == 0 ? -1 : package.CreateBatch(files, isSequential);

    /// <summary>
    /// Creates a batch for a list of files. An empty list creates an empty batch, which reports success: scripts pass the list
    /// of missing files, which is empty when the download is complete.
    /// </summary>
    int CreateBatchFromList<T>(T[]? requested, Resource[] files, bool isSequential) =>
        requested is { Length: > 0 } ? CreateNonEmptyBatch(files, isSequential) : package.CreateBatch([], isSequential);

    int StartBatch(int batchId, BatchListener? listener)
    {
        RegisterBatchListener(batchId, listener);
        if (batchId >= 0)
            StartDownload(batchId);
        return batchId;
    }

    // The callbacks of scripts receive an empty list as None, and may pass it on.
    Resource[] FindResources(IEnumerable<string>? paths) =>
        [
            .. (paths ?? [])
                .Select(path => FindResource(path) ?? LogUnknownFile(path))
                .OfType<Resource>()
                .Where(file => !file.IsRemoved)
                .Distinct(),
        ];

    Resource[] FindResources(IEnumerable<KVEXResInfo>? infos) =>
        [
            .. (infos ?? [])
                .Select(info => package.Resources?.Find(info.index) ?? LogUnknownFile($"{info.index}"))
                .OfType<Resource>()
                .Where(file => !file.IsRemoved)
                .Distinct(),
        ];

    Resource? LogUnknownFile(string name)
    {
        Debug.LogError($"The package {kvexId} has no file {name}");
        return null;
    }
}
