using Debug = Engine.Debug;

namespace Kaldor;

// What is made for a batch answers its number, which is negative when there is nothing to make one of.
public sealed partial class KVEXDownloader
{
    /// <param name="is_sequential">One file after the other, in the order of the list.</param>
    public int CreateBatchByAllRes(bool is_sequential) => package.CreateBatch(package.Resources?.All, is_sequential);

    public int CreateBatchByLabel(string label, bool isSequential) => CreateBatchOfSome(FilesWith(label), isSequential);

    public int CreateBatchByDirectory(string directory, bool isSequential) => CreateBatchOfSome(FilesIn(directory), isSequential);

    public int CreateBatchByResList(string[] paths, bool isSequential) => CreateBatchOfList(paths, Named(paths), isSequential);

    /// <summary>Makes and starts a batch. So do the others, each of some of the files.</summary>
    public int DownloadAllRes(BatchListener? listener, bool isSequential) => Begin(CreateBatchByAllRes(isSequential), listener);

    public int DownloadResList(string[] paths, BatchListener? listener, bool isSequential) =>
        Begin(CreateBatchByResList(paths, isSequential), listener);

    public int DownloadResList(KVEXResInfo[] resInfos, BatchListener? listener, bool isSequential) =>
        Begin(CreateBatchOfList(resInfos, Named(resInfos), isSequential), listener);

    public int DownloadResInDirectory(string directory, BatchListener? listener, bool isSequential) =>
        Begin(CreateBatchByDirectory(directory, isSequential), listener);

    public int DownloadByLabel(string label, BatchListener? listener, bool isSequential) =>
        Begin(CreateBatchByLabel(label, isSequential), listener);

    /// <summary>Has a batch tell how it goes.</summary>
    public void RegisterBatchListener(int batchId, BatchListener? listener) =>
        KVEX.Service.RegisterKvexBatchListener(kvexId, batchId, listener);

    public void UnregisterBatchListener(int batchId) => KVEX.Service.UnregisterKvexBatchListener(kvexId, batchId);

    /// <param name="priority">The larger one comes first, over all packages.</param>
    /// <param name="policy">Whether the batch comes after or before those of the same priority that are under way.</param>
    public void SetPriority(int batchId, int priority, PriorityPolicy policy)
    {
        if (package.BatchOf(batchId) is { } batch)
            DownloadQueue.SetPriority(batch, priority, policy);
    }

    /// <summary>Starts a batch, or all with -1. What is here already is not fetched again.</summary>
    public void StartDownload(int batchId) => package.Start(batchId);

    /// <summary>Pauses a batch, or all with -1. The next start goes on from there.</summary>
    public void PauseDownload(int batchId) => package.Pause(batchId);

    /// <summary>The batch that is served first; -1 when none is under way.</summary>
    public int GetDownloadingBatchId() => DownloadQueue.UnderWay(package) is [var first, ..] ? first.Id : -1;

    /// <summary>The batches that are under way, in the order in which they are served.</summary>
    public List<int> GetDownloadingBatchSequence() => [.. DownloadQueue.UnderWay(package).Select(batch => batch.Id)];

    public KVEXBatchDownloadInfo GetKVEXBatchDownloadInfo(int batchId) =>
        package.BatchOf(batchId) is { } batch
            ? new()
            {
                kvexId = kvexId,
                batchId = batchId,
                curBytes = batch.ReceivedBytes,
                totalBytes = batch.TotalBytes,
            }
            : default;

    /// <summary>Deletes the files that no batch is made of.</summary>
    public void ClearResNotInBatch() => package.ClearOthers();

    int CreateBatchOfSome(Resource[] files, bool isSequential) =>
        files.Length == 0 ? -1 : package.CreateBatch(files, isSequential);

    /// <summary>Whoever lists what is missing lists nothing once all is here. He hears that it is, as always.</summary>
    int CreateBatchOfList<T>(T[]? wanted, Resource[] files, bool isSequential) =>
        wanted is { Length: > 0 } ? CreateBatchOfSome(files, isSequential) : package.CreateBatch([], isSequential);

    int Begin(int batchId, BatchListener? listener)
    {
        RegisterBatchListener(batchId, listener);
        if (batchId >= 0)
            StartDownload(batchId);
        return batchId;
    }

    // The callbacks of scripts are given an empty list as None, and hand it on so.
    Resource[] Named(IEnumerable<string>? paths) =>
        [.. (paths ?? []).Select(path => Find(path) ?? Unknown(path)).OfType<Resource>().Where(file => !file.IsGone).Distinct()];

    Resource[] Named(IEnumerable<KVEXResInfo>? infos) =>
        [
            .. (infos ?? [])
                .Select(info => package.Resources?.At(info.index) ?? Unknown($"{info.index}"))
                .OfType<Resource>()
                .Where(file => !file.IsGone)
                .Distinct(),
        ];

    Resource? Unknown(string what)
    {
        Debug.LogError($"The package {kvexId} has no file {what}");
        return null;
    }
}
