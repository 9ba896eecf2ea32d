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

    /// <summary>Returns the index ranges of the files that have been downloaded, or of those that have not.</summary>
    public int[] RangesOf(bool here) =>
        RangeStrUtil.RangesOf(Resources.Where(resource => resource.IsHere == here).Select(resource => resource.Index));

    /// <summary>Replaces the files with their versions in the latest file list.</summary>
    public void Renew() =>
        Resources = [
            .. Resources
                .Select(resource => package.Resources?.At(resource.SavePath))
                .OfType<Resource>()
                .Where(file => !file.IsGone),
        ];
}

/// <summary>
/// A run of a batch, from its start to the end that is reported to the listener. Guarded by the lock of
/// <see cref="DownloadQueue"/>.
/// </summary>
sealed class BatchRun(Batch batch)
{
    /// <summary>The number of files up to which progress is reported at the full rate.</summary>
    const int Few = 2000;

    readonly SpeedMeter speed = new();
    int calls;
    int isTold = 1;

    public Batch Batch => batch;

    /// <summary>Gets or sets whether it is known which files exist already.</summary>
    public bool IsReady { get; set; }

    /// <summary>Gets the files whose download has not started yet. The next one is on top.</summary>
    public Stack<Resource> Waiting { get; private set; } = new(batch.Resources.Reverse());

    /// <summary>Gets or sets the number of files that are being downloaded.</summary>
    public int Active { get; set; }

    /// <summary>Gets the number of bytes that the finished downloads of this run received over the network.</summary>
    public long Fetched { get; private set; }

    /// <summary>Gets the first error, or null.</summary>
    public DownloadFault? Fault { get; private set; }

    /// <summary>Removes a download from the run.</summary>
    public void Leave(Fetch fetch)
    {
        Active--;
        Fetched += fetch.Fetched;
    }

    /// <summary>
    /// Continues with the versions of the files in a new file list. Errors are cleared, because the outdated list may have caused
    /// them.
    /// </summary>
    public void Renew()
    {
        batch.Renew();
        Waiting = new(batch.Resources.Reverse().Where(resource => resource.Fetch?.Runs.Contains(this) != true));
        Fault = null;
    }

    /// <summary>Records an error. The run continues with the other files, unless they would fail for the same reason.</summary>
    public void Fail(DownloadFault fault)
    {
        Fault ??= fault;
        if (fault.IsGeneral)
            Waiting.Clear();
    }

    /// <summary>
    /// Reports the progress to the listener, unless the previous report is still queued. Batches with many files report less
    /// often, because each report lists all downloaded files and the game waits while scripts process it.
    /// </summary>
    /// <param name="fetched">The number of bytes received over the network.</param>
    public void TellProgress(long fetched)
    {
        double bytesPerSecond = speed.Measure(fetched);
        if (calls++ % (1 + batch.Resources.Length / Few) > 0)
            return;
        if (batch.Listener?.OnBatchProgressHandler is null || Interlocked.Exchange(ref isTold, 0) == 0)
            return;
        // Calculate the values now, because a new file list can arrive before the report is processed.
        long received = batch.ReceivedBytes;
        long total = batch.TotalBytes;
        int[] done = batch.RangesOf(here: true);
        Reports.Add(() =>
        {
            Interlocked.Exchange(ref isTold, 1);
            // The run may have ended in the meantime. No progress is reported after the end.
            if (batch.Run != this)
                return;
            batch.Listener?.OnBatchProgressHandler?.Invoke(
                batch.Id,
                received,
                total,
                bytesPerSecond,
                RangeStrUtil.ResInfosFromRangeIndexList(batch.Package.Id, done)
            );
        });
    }

    public void TellStart()
    {
        int[] all = RangeStrUtil.RangesOf(batch.Resources.Select(resource => resource.Index));
        Reports.Add(() =>
            batch.Listener?.OnBatchStartHandler?.Invoke(batch.Id, RangeStrUtil.ResInfosFromRangeIndexList(batch.Package.Id, all))
        );
    }

    public void TellEnd(int status, string message)
    {
        int[] done = batch.RangesOf(here: true);
        int[] unfinished = batch.RangesOf(here: false);
        Reports.Add(() =>
            batch.Listener?.OnBatchEndHandler?.Invoke(
                batch.Id,
                RangeStrUtil.ResInfosFromRangeIndexList(batch.Package.Id, done),
                RangeStrUtil.ResInfosFromRangeIndexList(batch.Package.Id, unfinished),
                status,
                message
            )
        );
    }
}
