namespace Kaldor;

/// <summary>A group of package files that are downloaded together. It can be started and paused repeatedly.</summary>
sealed class Batch(Package package, int id, Resource[] resources, bool isSequential)
{
    public Package Package => package;
    public int Id => id;
    public Resource[] Resources { get; private set; } = resources;

    /// <summary>Gets whether the files are downloaded one after the other, in their order.</summary>
    public bool IsSequential => isSequential;

    /// <summary>Gets or sets the priority. Higher values are downloaded first.</summary>
    public int Priority { get; set; }

    /// <summary>Gets or sets whether the batch is placed before or after running batches with the same priority.</summary>
    public PriorityPolicy Policy { get; set; }

    /// <summary>Gets or sets the listener, or null if there is none.</summary>
    public BatchListener? Listener { get; set; }

    /// <summary>Gets or sets the current run, or null if the batch is not running.</summary>
    public BatchRun? Run { get; set; }

    public long TotalBytes => Resources.Sum(resource => resource.Size);
    public long ReceivedBytes => Resources.Sum(resource => resource.ReceivedBytes);

    /// <summary>
    /// Returns the index ranges of the batch's downloaded files, or of its missing files if <paramref name="isDownloaded"/> is
    /// false.
    /// </summary>
    public int[] GetRanges(bool isDownloaded) =>
        RangeStrUtil.ToRanges(
            Resources.Where(resource => resource.IsDownloaded == isDownloaded).Select(resource => resource.Index)
        );

    /// <summary>
    /// Replaces the files with their versions in the latest file list, and drops files that were removed from it.
    /// </summary>
    public void ApplyLatestList() =>
        Resources = [
            .. Resources
                .Select(resource => package.Resources?.Find(resource.SavePath))
                .OfType<Resource>()
                .Where(file => !file.IsRemoved),
        ];
}

/// <summary>
/// A run of a batch, from its start to the end that is reported to the listener. Guarded by the lock of
/// <see cref="DownloadQueue"/>.
/// </summary>
sealed class BatchRun(Batch batch)
{
    /// <summary>Batches with at least this number of files skip some of their progress reports.</summary>
    const int MaxFilesAtFullRate = 2000;

    readonly SpeedMeter speedMeter = new();
    int progressCalls;
    int canQueueProgress = 1;

    public Batch Batch => batch;

    /// <summary>Gets or sets whether the missing files have been determined, so that their download can start.</summary>
    public bool IsReady { get; set; }

    /// <summary>Gets the files whose download has not started yet. The next file is on top.</summary>
    public Stack<Resource> PendingResources { get; private set; } = new(batch.Resources.Reverse());

    /// <summary>Gets or sets the number of files that are being downloaded.</summary>
    public int ActiveDownloads { get; set; }

    /// <summary>Gets the number of bytes that the finished downloads of this run received over the network.</summary>
    public long TransferredBytes { get; private set; }

    /// <summary>Gets the first error, or null.</summary>
    public DownloadException? Error { get; private set; }

    public void RemoveDownload(ResourceDownload download)
    {
        ActiveDownloads--;
        TransferredBytes += download.TransferredBytes;
    }

    /// <summary>
    /// Continues with the file versions of the latest file list. Errors are cleared, because the outdated list may have caused
    /// them.
    /// </summary>
    public void ApplyLatestList()
    {
        batch.ApplyLatestList();
        PendingResources = new(batch.Resources.Reverse().Where(resource => resource.Download?.Runs.Contains(this) != true));
        Error = null;
    }

    /// <summary>Records an error. The run continues with the other files, unless they would fail for the same reason.</summary>
    public void RecordError(DownloadException error)
    {
        Error ??= error;
        if (error.AffectsOtherFiles)
            PendingResources.Clear();
    }

    /// <summary>
    /// Reports the progress to the listener, unless the previous report is still queued. Batches with many files report less
    /// often, because each report lists all downloaded files and the game waits while scripts process it.
    /// </summary>
    /// <param name="transferredBytes">The number of bytes that this run has received over the network.</param>
    public void ReportProgress(long transferredBytes)
    {
        double bytesPerSecond = speedMeter.Measure(transferredBytes);
        if (progressCalls++ % (1 + batch.Resources.Length / MaxFilesAtFullRate) > 0)
            return;
        if (batch.Listener?.OnBatchProgressHandler is null || Interlocked.Exchange(ref canQueueProgress, 0) == 0)
            return;
        // Calculate the values now, because a new file list can arrive before the report is processed.
        long receivedBytes = batch.ReceivedBytes;
        long totalBytes = batch.TotalBytes;
        int[] downloadedRanges = batch.GetRanges(isDownloaded: true);
        CallbackQueue.Add(() =>
        {
            Interlocked.Exchange(ref canQueueProgress, 1);
            // The run may have ended in the meantime. No progress is reported after the end.
            if (batch.Run != this)
                return;
            batch.Listener?.OnBatchProgressHandler?.Invoke(
                batch.Id,
                receivedBytes,
                totalBytes,
                bytesPerSecond,
                RangeStrUtil.ResInfosFromRangeIndexList(batch.Package.Id, downloadedRanges)
            );
        });
    }

    public void ReportStart()
    {
        int[] ranges = RangeStrUtil.ToRanges(batch.Resources.Select(resource => resource.Index));
        CallbackQueue.Add(() =>
            batch.Listener?.OnBatchStartHandler?.Invoke(
                batch.Id,
                RangeStrUtil.ResInfosFromRangeIndexList(batch.Package.Id, ranges)
            )
        );
    }

    public void ReportEnd(int status, string message)
    {
        int[] downloadedRanges = batch.GetRanges(isDownloaded: true);
        int[] unfinishedRanges = batch.GetRanges(isDownloaded: false);
        CallbackQueue.Add(() =>
            batch.Listener?.OnBatchEndHandler?.Invoke(
                batch.Id,
                RangeStrUtil.ResInfosFromRangeIndexList(batch.Package.Id, downloadedRanges),
                RangeStrUtil.ResInfosFromRangeIndexList(batch.Package.Id, unfinishedRanges),
                status,
                message
            )
        );
    }
}
