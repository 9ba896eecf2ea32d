namespace Kaldor;

/// <summary>
/// Selects the next files to download from the batches of all packages. Batches with a higher priority come first, and interrupt
/// downloads with a lower priority. A file that several batches need is downloaded once. Downloads and file checks run in the
/// background.
/// </summary>
static class DownloadQueue
{
    /// <summary>The maximum number of concurrent downloads, unless a package allows more.</summary>
    public const int MostAtOnce = 8;

    static readonly TimeSpan betweenReports = TimeSpan.FromMilliseconds(100);

    static readonly Lock gate = new();

    /// <summary>The running batches, in the order in which they are downloaded.</summary>
    static readonly List<BatchRun> runs = [];
    static readonly List<Fetch> fetches = [];
    static bool isReporting;

    /// <summary>Returns the running batches of a package, in the order in which they are downloaded.</summary>
    public static Batch[] UnderWay(Package package)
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
            batch.Renew();
            run = batch.Run = new(batch);
            Insert(run);
            batch.Package.Session.Begin(batch);
        }
        run.TellStart();
        Task.Run(() => Begin(run));
    }

    /// <summary>Pauses a batch. The next start continues its downloads.</summary>
    public static void Pause(Batch batch)
    {
        lock (gate)
        {
            if (batch.Run is not { } run)
                return;
            foreach (var fetch in fetches.Where(fetch => fetch.Runs.Remove(run) && fetch.Runs.Count == 0))
                fetch.Stop();
            End(run, (int)DownloadStatus.Paused, "");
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
            Insert(run);
            MakeRoom(run);
            Fill();
        }
    }

    /// <summary>Continues the running batches of a package with the latest file list.</summary>
    public static void Renew(Package package)
    {
        lock (gate)
        {
            foreach (var fetch in fetches.Where(fetch => fetch.Package == package && !package.IsListed(fetch.Resource)))
            {
                fetch.Runs.ForEach(run => run.Leave(fetch));
                fetch.Runs.Clear();
                fetch.Stop();
            }
            foreach (var run in runs.Where(run => run.Batch.Package == package))
                run.Renew();
            package.Session.Renew(runs.Where(run => run.Batch.Package == package).SelectMany(run => run.Batch.Resources));
            Fill();
        }
    }

    /// <summary>Starts further downloads if possible. Called after a limit has changed.</summary>
    public static void Refresh()
    {
        lock (gate)
            Fill();
    }

    static void Insert(BatchRun run)
    {
        Batch batch = run.Batch;
        int place = runs.FindIndex(other =>
            other.Batch.Priority < batch.Priority
            || other.Batch.Priority == batch.Priority && batch.Policy == PriorityPolicy.POLICY_LIFO
        );
        runs.Insert(place < 0 ? runs.Count : place, run);
    }

    /// <summary>Determines which files exist already, and starts the download of the others.</summary>
    static void Begin(BatchRun run)
    {
        foreach (Resource resource in run.Batch.Resources)
            resource.IsHere = run.Batch.Package.Holds(resource);
        lock (gate)
        {
            if (run.Batch.Run != run)
                return;
            run.IsReady = true;
            MakeRoom(run);
            Fill();
            if (isReporting || runs.Count == 0)
                return;
            isReporting = true;
        }
        _ = Report();
    }

    /// <summary>Stops downloads with a lower priority to free as many slots as the batch can use.</summary>
    static void MakeRoom(BatchRun run)
    {
        int free = MostAtOnce - fetches.Count(fetch => !fetch.IsStopping);
        int wanted = run.Batch.IsSequential ? 1 : Math.Min(run.Waiting.Count, run.Batch.Package.MaxParallelCount);
        var lower = fetches
            .Where(fetch => !fetch.IsStopping && fetch.Priority < run.Batch.Priority)
            .OrderBy(fetch => fetch.Priority);
        foreach (var fetch in lower.Take(wanted - free).ToArray())
            fetch.Stop();
    }

    static void Fill()
    {
        foreach (var run in runs.Where(run => run.IsReady).ToArray())
        {
            while (run.Waiting.TryPeek(out var resource) && (run.Active == 0 || !run.Batch.IsSequential))
            {
                if (!resource.IsHere)
                {
                    if (resource.Fetch is null && !HasRoom(run.Batch.Package))
                        break;
                    Fetch fetch = resource.Fetch ??= Begin(run.Batch.Package, resource);
                    fetch.Runs.Add(run);
                    run.Active++;
                }
                run.Waiting.Pop();
            }
            if (run.Active > 0 || run.Waiting.Count > 0)
                continue;
            // A file that failed for this batch may have been downloaded for another one.
            var fault = run.Batch.Resources.All(resource => resource.IsHere) ? null : run.Fault;
            End(run, fault?.Code ?? (int)DownloadStatus.Succeed, fault?.Message ?? "");
        }
    }

    /// <summary>
    /// Returns whether a package can start another download. Idle downloads only count for their own package, so that a slow
    /// server does not delay other packages.
    /// </summary>
    static bool HasRoom(Package package) =>
        fetches.Count(fetch => !fetch.IsResting) < Math.Max(MostAtOnce, package.MaxParallelCount)
        && fetches.Count(fetch => fetch.Package == package) < package.MaxParallelCount;

    static Fetch Begin(Package package, Resource resource)
    {
        var fetch = new Fetch(package, resource);
        fetches.Add(fetch);
        Task.Run(async () => Finish(fetch, await fetch.Run()));
        return fetch;
    }

    static void Finish(Fetch fetch, DownloadFault? fault)
    {
        lock (gate)
        {
            fetches.Remove(fetch);
            fetch.Resource.Fetch = null;
            fetch.Resource.PartBytes = fetch.Resource.IsHere ? 0 : fetch.Received;
            if (fault is { Kind: not (FaultKind.Line or FaultKind.Disk) })
                fetch.Package.DoubtList(fetch.Resource);
            foreach (BatchRun run in fetch.Runs)
            {
                run.Leave(fetch);
                if (fault is not null)
                    run.Fail(fault);
                else if (!fetch.Resource.IsHere)
                    run.Waiting.Push(fetch.Resource);
            }
            Fill();
        }
    }

    static void End(BatchRun run, int status, string message)
    {
        runs.Remove(run);
        run.Batch.Run = null;
        run.TellEnd(status, message);
        run.Batch.Package.Session.End(status, message);
        Task.Run(run.Batch.Package.RemoveReplaced);
    }

    /// <summary>Reports the progress of all batches up to ten times per second, while any batch is running.</summary>
    static async Task Report()
    {
        while (true)
        {
            await Task.Delay(betweenReports);
            (BatchRun Run, long Fetched)[] current;
            (PackageSession Session, Resource[] Counted)[] sessions;
            lock (gate)
            {
                // Downloads from servers that send no data make room for others.
                Fill();
                isReporting = runs.Count > 0;
                if (!isReporting)
                    return;
                current =
                [
                    .. runs.Select(run => (run, run.Fetched + fetches.Where(f => f.Runs.Contains(run)).Sum(f => f.Fetched))),
                ];
                sessions = [.. runs.Select(run => run.Batch.Package.Session).Distinct().Select(s => (s, s.Counted))];
            }
            foreach (var (run, fetched) in current)
                run.TellProgress(fetched);
            foreach (var (session, counted) in sessions)
                session.TellProgress(counted);
        }
    }
}
