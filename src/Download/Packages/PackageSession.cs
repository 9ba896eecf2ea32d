namespace Kaldor;

/// <summary>
/// What a package fetches from the moment when its first batch starts until none is under way. Its events are those of the whole
/// package. The queue's lock guards it.
/// </summary>
sealed class PackageSession(Package package)
{
    readonly HashSet<Resource> queued = [];
    Resource[]? counted;
    int batches;
    int isTold = 1;
    int status;
    string message = "";

    /// <summary>What its reports count: all files up to now, as they can be read without the lock.</summary>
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

    /// <summary>Counts the files as the latest list has them.</summary>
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

    /// <summary>Tells how far the package is, unless the last report has yet to be heard. This needs no lock.</summary>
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
            // The end may have come in between, and nothing comes after it.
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
