namespace Kaldor;

/// <summary>Files of a package that are fetched together. It can be started and paused again and again.</summary>
sealed class Batch(Package package, int id, Resource[] resources, bool isSequential)
{
    public Package Package => package;
    public int Id => id;
    public Resource[] Resources { get; private set; } = resources;

    /// <summary>One file after the other, in their order.</summary>
    public bool IsSequential => isSequential;

    /// <summary>The larger one comes first.</summary>
    public int Priority { get; set; }

    /// <summary>Whether it comes before or after those of the same priority that are under way.</summary>
    public PriorityPolicy Policy { get; set; }

    /// <summary>Null when nobody wants to hear of it.</summary>
    public BatchListener? Listener { get; set; }

    /// <summary>Null while it is not under way.</summary>
    public BatchRun? Run { get; set; }

    public long TotalBytes => Resources.Sum(resource => resource.Size);
    public long ReceivedBytes => Resources.Sum(resource => resource.ReceivedBytes);

    /// <summary>The numbers of the files that are here, or of those that are not.</summary>
    public int[] RangesOf(bool here) =>
        RangeStrUtil.RangesOf(Resources.Where(resource => resource.IsHere == here).Select(resource => resource.Index));

    /// <summary>From now on it is of the same files as the latest list has them.</summary>
    public void Renew() =>
        Resources = [
            .. Resources
                .Select(resource => package.Resources?.At(resource.SavePath))
                .OfType<Resource>()
                .Where(file => !file.IsGone),
        ];
}

/// <summary>A batch from a start to the end that this start has. The queue's lock guards it.</summary>
sealed class BatchRun(Batch batch)
{
    /// <summary>How many files a batch may have that tells its progress as often as it can.</summary>
    const int Few = 2000;

    readonly SpeedMeter speed = new();
    int calls;
    int isTold = 1;

    public Batch Batch => batch;

    /// <summary>It is known which files are here already.</summary>
    public bool IsReady { get; set; }

    /// <summary>The files that nobody fetches yet, the next one on top.</summary>
    public Stack<Resource> Waiting { get; private set; } = new(batch.Resources.Reverse());

    /// <summary>How many files are on their way.</summary>
    public int Active { get; set; }

    /// <summary>The bytes that files which are not on their way any more have brought over the line.</summary>
    public long Fetched { get; private set; }

    /// <summary>The first fault that it met.</summary>
    public DownloadFault? Fault { get; private set; }

    /// <summary>Does not wait for a file any more that is on its way.</summary>
    public void Leave(Fetch fetch)
    {
        Active--;
        Fetched += fetch.Fetched;
    }

    /// <summary>Goes on with the files as a new list has them. Those that have failed may have done so for want of it.</summary>
    public void Renew()
    {
        batch.Renew();
        Waiting = new(batch.Resources.Reverse().Where(resource => resource.Fetch?.Runs.Contains(this) != true));
        Fault = null;
    }

    /// <summary>Goes on without a file, or with none at all when no other one would arrive either.</summary>
    public void Fail(DownloadFault fault)
    {
        Fault ??= fault;
        if (fault.IsGeneral)
            Waiting.Clear();
    }

    /// <summary>
    /// Tells the listener how far the batch is, unless it has yet to hear the last report. With many files it does so more rarely: each report
    /// lists all that are here, and the game stands still while scripts read it.
    /// </summary>
    /// <param name="fetched">The bytes that have come over the line.</param>
    public void TellProgress(long fetched)
    {
        double bytesPerSecond = speed.Measure(fetched);
        if (calls++ % (1 + batch.Resources.Length / Few) > 0)
            return;
        if (batch.Listener?.OnBatchProgressHandler is null || Interlocked.Exchange(ref isTold, 0) == 0)
            return;
        // A new list can come before the report is heard.
        long received = batch.ReceivedBytes;
        long total = batch.TotalBytes;
        int[] done = batch.RangesOf(here: true);
        Reports.Add(() =>
        {
            Interlocked.Exchange(ref isTold, 1);
            // The end may have come in between, and nothing comes after it.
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
