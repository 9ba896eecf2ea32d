namespace Kaldor;

/// <summary>
/// Selects the next files to download from the batches of all packages. Batches with a higher priority come first, and interrupt
/// downloads with a lower priority. A file that several batches need is downloaded once. Downloads and file checks run in the
/// background.
/// </summary>
static class DownloadQueue
{
    /// <summary>The maximum number of concurrent downloads, unless a package allows more.</summary>
    public const int MaxConcurrentDownloads = 8;

    static readonly TimeSpan reportInterval = TimeSpan.FromMilliseconds(100);

    static readonly Lock gate = new();

    /// <summary>The running batches, in the order in which they are downloaded.</summary>
    static readonly List<BatchRun> runs = [];
    static readonly List<ResourceDownload> downloads = [];
    static bool isReporting;

    /// <summary>Returns the running batches of a package, in the order in which they are downloaded.</summary>
    public static Batch[] GetRunningBatches(Package package)
    {
        lock (gate)
            return [.. runs.Where(run => run.Batch.Package == package).Select(run => run.Batch)];
    }

    public static void Start(Batch batch)
    {
        BatchRun run;
        lock (gate)
        {
            if (batch.Run is not null)
                return;
            batch.ApplyLatestList();
            run = batch.Run = new(batch);
            InsertRun(run);
            batch.Package.Session.StartBatch(batch);
        }
        run.ReportStart();
        Task.Run(() => DownloadMissing(run));
    }

    /// <summary>Pauses a batch. The next start continues its downloads.</summary>
    public static void Pause(Batch batch)
    {
        lock (gate)
        {
            if (batch.Run is not { } run)
                return;
            foreach (var download in downloads.Where(download => download.Runs.Remove(run) && download.Runs.Count == 0))
                download.Stop();
            EndRun(run, (int)DownloadStatus.Paused, "");
        }
    }

    public static void SetPriority(Batch batch, int priority, PriorityPolicy policy)
    {
        lock (gate)
        {
            batch.Priority = priority;
            batch.Policy = policy;
            if (batch.Run is not { } run)
                return;
            runs.Remove(run);
            InsertRun(run);
            FreeSlots(run);
            StartPending();
        }
    }

    /// <summary>Continues the running batches of a package with the latest file list.</summary>
    public static void ApplyLatestList(Package package)
    {
        lock (gate)
        {
            foreach (
                var download in downloads.Where(download => download.Package == package && !package.IsListed(download.Resource))
            )
            {
                download.Runs.ForEach(run => run.RemoveDownload(download));
                download.Runs.Clear();
                download.Stop();
            }
            foreach (var run in runs.Where(run => run.Batch.Package == package))
                run.ApplyLatestList();
            package.Session.ApplyLatestList(
                runs.Where(run => run.Batch.Package == package).SelectMany(run => run.Batch.Resources)
            );
            StartPending();
        }
    }

    /// <summary>Starts further downloads if possible. Called after a limit has changed or a download has become idle.</summary>
    public static void Refresh()
    {
        lock (gate)
            StartPending();
    }

    static void InsertRun(BatchRun run)
    {
        Batch batch = run.Batch;
        int index = runs.FindIndex(other =>
            other.Batch.Priority < batch.Priority
            || other.Batch.Priority == batch.Priority && batch.Policy == PriorityPolicy.POLICY_LIFO
        );
        runs.Insert(index < 0 ? runs.Count : index, run);
    }

    /// <summary>Determines which files are missing, and starts their download.</summary>
    static void DownloadMissing(BatchRun run)
    {
        foreach (Resource resource in run.Batch.Resources)
            resource.IsDownloaded = run.Batch.Package.HasFile(resource);
        lock (gate)
        {
            if (run.Batch.Run != run)
                return;
            run.IsReady = true;
            FreeSlots(run);
            StartPending();
            if (isReporting || runs.Count == 0)
                return;
            isReporting = true;
        }
        _ = ReportProgress();
    }

    /// <summary>Stops downloads with a lower priority to free as many slots as the batch can use.</summary>
    static void FreeSlots(BatchRun run)
    {
        int availableSlots = MaxConcurrentDownloads - downloads.Count(download => !download.IsStopping);
        int neededSlots = run.Batch.IsSequential ? 1 : Math.Min(run.PendingResources.Count, run.Batch.Package.MaxParallelCount);
        var lowerPriority = downloads
            .Where(download => !download.IsStopping && download.Priority < run.Batch.Priority)
            .OrderBy(download => download.Priority);
        foreach (var download in lowerPriority.Take(neededSlots - availableSlots).ToArray())
            download.Stop();
    }

    static void StartPending()
    {
        foreach (var run in runs.Where(run => run.IsReady).ToArray())
        {
            while (run.PendingResources.TryPeek(out var resource) && (run.ActiveDownloads == 0 || !run.Batch.IsSequential))
            {
                if (!resource.IsDownloaded)
                {
                    if (resource.Download is null && !HasFreeSlot(run.Batch.Package))
                        break;
                    ResourceDownload download = resource.Download ??= StartDownload(run.Batch.Package, resource);
                    download.Runs.Add(run);
                    run.ActiveDownloads++;
                }
                run.PendingResources.Pop();
            }
            if (run.ActiveDownloads > 0 || run.PendingResources.Count > 0)
                continue;
            // A file that failed for this batch may have been downloaded for another one.
            var error = run.Batch.Resources.All(resource => resource.IsDownloaded) ? null : run.Error;
            EndRun(run, error?.Code ?? (int)DownloadStatus.Succeed, error?.Message ?? "");
        }
    }

    /// <summary>
    /// Returns whether a package can start another download. Idle downloads only count towards the limit of their own package,
    /// so that a slow server does not delay other packages.
    /// </summary>
    static bool HasFreeSlot(Package package) =>
        downloads.Count(download => !download.IsIdle) < Math.Max(MaxConcurrentDownloads, package.MaxParallelCount)
        && downloads.Count(download => download.Package == package) < package.MaxParallelCount;

    static ResourceDownload StartDownload(Package package, Resource resource)
    {
        var download = new ResourceDownload(package, resource);
        downloads.Add(download);
        Task.Run(async () => FinishDownload(download, await download.Run()));
        return download;
    }

    static void FinishDownload(ResourceDownload download, DownloadException? error)
    {
        lock (gate)
        {
            downloads.Remove(download);
            download.Resource.Download = null;
            download.Resource.PartBytes = download.Resource.IsDownloaded ? 0 : download.ReceivedBytes;
            if (error is { Kind: not (DownloadErrorKind.Connection or DownloadErrorKind.Disk) })
                download.Package.MarkListOutdated(download.Resource);
            foreach (BatchRun run in download.Runs)
            {
                run.RemoveDownload(download);
                if (error is not null)
                    run.RecordError(error);
                else if (!download.Resource.IsDownloaded)
                    run.PendingResources.Push(download.Resource);
            }
            StartPending();
        }
    }

    static void EndRun(BatchRun run, int status, string message)
    {
        runs.Remove(run);
        run.Batch.Run = null;
        run.ReportEnd(status, message);
        run.Batch.Package.Session.EndBatch(status, message);
        Task.Run(run.Batch.Package.DeleteReplacedFiles);
    }

    /// <summary>Reports the progress of all batches up to ten times per second, while any batch is running.</summary>
    static async Task ReportProgress()
    {
        while (true)
        {
            await Task.Delay(reportInterval);
            (BatchRun Run, long TransferredBytes)[] progress;
            (PackageSession Session, Resource[] Resources)[] sessions;
            lock (gate)
            {
                // Downloads from servers that send no data make room for others.
                StartPending();
                isReporting = runs.Count > 0;
                if (!isReporting)
                    return;
                progress =
                [
                    .. runs.Select(run =>
                        (run, run.TransferredBytes + downloads.Where(f => f.Runs.Contains(run)).Sum(f => f.TransferredBytes))
                    ),
                ];
                sessions = [.. runs.Select(run => run.Batch.Package.Session).Distinct().Select(s => (s, s.Resources))];
            }
            foreach (var (run, transferredBytes) in progress)
                run.ReportProgress(transferredBytes);
            foreach (var (session, resources) in sessions)
                session.ReportProgress(resources);
        }
    }
}
