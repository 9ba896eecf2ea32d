namespace Kaldor;

/// <summary>
/// The downloads of a package from the start of its first batch until no more batches are running. Reports the events of the
/// whole package. Guarded by the lock of <see cref="DownloadQueue"/>.
/// </summary>
sealed class PackageSession(Package package)
{
    readonly HashSet<Resource> queued = [];
    Resource[]? counted;
    int batches;
    int isTold = 1;
    int status;
    string message = "";

    /// <summary>Gets all files of the session, in an array that can be read without the lock.</summary>
    public Resource[] Counted => counted ??= [.. queued];

    public void Begin(Batch batch)
    {
        if (batches++ == 0)
        {
            queued.Clear();
            (status, message) = ((int)DownloadStatus.Succeed, "");
        }
        Tell(new() { what = (int)KVEXStatusEnum.ADD_TO_DOWNLOAD_QUEUE, vec1 = RangesOf(batch.Resources.Where(queued.Add)) });
        counted = null;
    }

    /// <summary>Replaces the files with those of the latest file list.</summary>
    public void Renew(IEnumerable<Resource> underWay)
    {
        queued.RemoveWhere(resource => !package.IsListed(resource));
        queued.UnionWith(underWay);
        counted = null;
    }

    public void End(int batchStatus, string batchMessage)
    {
        if (status == (int)DownloadStatus.Succeed)
            (status, message) = (batchStatus, batchMessage);
        if (--batches > 0)
            return;
        Tell(
            new()
            {
                what = (int)KVEXStatusEnum.DOWNLOAD_QUEUE_EMPTY,
                curBytes = status,
                errorMsg = message,
                vec1 = RangesOf(queued.Where(resource => resource.IsHere)),
                vec2 = RangesOf(queued.Where(resource => !resource.IsHere)),
            }
        );
        if (package.Resources?.All.All(resource => resource.IsHere) == true)
            Tell(new() { what = (int)KVEXStatusEnum.ALL_RES_DOWNLOAD_SUCCESS });
    }

    /// <summary>
    /// Reports the combined progress, unless the previous report is still queued. Can be called without the lock.
    /// </summary>
    public void TellProgress(Resource[] current)
    {
        if (package.Downloader?.HearsProgress != true || Interlocked.Exchange(ref isTold, 0) == 0)
            return;
        var info = new KVEXGlobalDownloadInfo
        {
            kvexId = package.Id,
            what = (int)KVEXStatusEnum.DOWNLOAD_PROGRESS,
            curBytes = current.Sum(resource => resource.ReceivedBytes),
            totalBytes = current.Sum(resource => resource.Size),
        };
        Reports.Add(() =>
        {
            Interlocked.Exchange(ref isTold, 1);
            // The downloads may have ended in the meantime. No progress is reported after the end.
            if (batches > 0)
                package.Downloader?.InvokeGlobalDownloadEvent(info);
        });
    }

    void Tell(KVEXGlobalDownloadInfo info)
    {
        info.kvexId = package.Id;
        Reports.Add(() => package.Downloader?.InvokeGlobalDownloadEvent(info));
    }

    static int[] RangesOf(IEnumerable<Resource> resources) =>
        RangeStrUtil.RangesOf(resources.Select(resource => resource.Index).Order());
}
