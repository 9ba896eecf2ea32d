namespace Kaldor;

/// <summary>
/// The downloads of a package from the start of its first batch until no more batches are running. Reports the events of the
/// whole package. Guarded by the lock of <see cref="DownloadQueue"/>.
/// </summary>
sealed class PackageSession(Package package)
{
    readonly HashSet<Resource> queued = [];
    Resource[]? resourceSnapshot;
    int runningBatches;
    int canQueueProgress = 1;
    int status;
    string message = "";

    /// <summary>Gets all files of the session, in an array that can be read without the lock.</summary>
    public Resource[] Resources => resourceSnapshot ??= [.. queued];

    public void StartBatch(Batch batch)
    {
        if (runningBatches++ == 0)
        {
            queued.Clear();
            (status, message) = ((int)DownloadStatus.Succeed, "");
        }
        Report(new() { what = (int)KVEXStatusEnum.ADD_TO_DOWNLOAD_QUEUE, vec1 = GetRanges(batch.Resources.Where(queued.Add)) });
        resourceSnapshot = null;
    }

    /// <summary>Replaces the files with those of the latest file list.</summary>
    public void ApplyLatestList(IEnumerable<Resource> runningResources)
    {
        queued.RemoveWhere(resource => !package.IsListed(resource));
        queued.UnionWith(runningResources);
        resourceSnapshot = null;
    }

    public void EndBatch(int batchStatus, string batchMessage)
    {
        if (status == (int)DownloadStatus.Succeed)
            (status, message) = (batchStatus, batchMessage);
        if (--runningBatches > 0)
            return;
        Report(
            new()
            {
                what = (int)KVEXStatusEnum.DOWNLOAD_QUEUE_EMPTY,
                curBytes = status,
                errorMsg = message,
                vec1 = GetRanges(queued.Where(resource => resource.IsDownloaded)),
                vec2 = GetRanges(queued.Where(resource => !resource.IsDownloaded)),
            }
        );
        if (package.Resources?.All.All(resource => resource.IsDownloaded) == true)
            Report(new() { what = (int)KVEXStatusEnum.ALL_RES_DOWNLOAD_SUCCESS });
    }

    /// <summary>
    /// Reports the combined progress, unless the previous report is still queued. Can be called without the lock.
    /// </summary>
    public void ReportProgress(Resource[] resources)
    {
        if (package.Downloader?.HasProgressListener != true || Interlocked.Exchange(ref canQueueProgress, 0) == 0)
            return;
        var info = new KVEXGlobalDownloadInfo
        {
            kvexId = package.Id,
            what = (int)KVEXStatusEnum.DOWNLOAD_PROGRESS,
            curBytes = resources.Sum(resource => resource.ReceivedBytes),
            totalBytes = resources.Sum(resource => resource.Size),
        };
        CallbackQueue.Add(() =>
        {
            Interlocked.Exchange(ref canQueueProgress, 1);
            // The downloads may have ended in the meantime. No progress is reported after the end.
            if (runningBatches > 0)
                package.Downloader?.InvokeGlobalDownloadEvent(info);
        });
    }

    void Report(KVEXGlobalDownloadInfo info)
    {
        info.kvexId = package.Id;
        CallbackQueue.Add(() => package.Downloader?.InvokeGlobalDownloadEvent(info));
    }

    static int[] GetRanges(IEnumerable<Resource> resources) =>
        RangeStrUtil.ToRanges(resources.Select(resource => resource.Index).Order());
}
