namespace Kaldor;

/// <summary>
/// Decides which file is fetched next, over the batches of all packages: those of the highest priority first, and for them it
/// also breaks off what matters less. A file that several batches want is fetched once. Everything but the decisions happens in
/// the background.
/// </summary>
static class DownloadQueue
{
    /// <summary>How many files are fetched at a time, unless a package asks for more.</summary>
    public const int MostAtOnce = 8;

    static readonly TimeSpan betweenReports = TimeSpan.FromMilliseconds(100);

    static readonly Lock gate = new();

    /// <summary>In the order in which they are served.</summary>
    static readonly List<BatchRun> runs = [];
    static readonly List<Fetch> fetches = [];
    static bool isReporting;

    /// <summary>The batches of a package that are under way, in the order in which they are served.</summary>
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

    /// <summary>Ends what a batch is doing; the next start goes on from there.</summary>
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

    /// <summary>Has the batches of a package that are under way go on with its latest list.</summary>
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

    /// <summary>Looks whether more can be fetched, after a limit has changed.</summary>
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

    /// <summary>Finds out which files are here already and begins with the others.</summary>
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

    /// <summary>Breaks off as much of lower priority as the batch can use.</summary>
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
            // What failed for this batch may have arrived for another one.
            var fault = run.Batch.Resources.All(resource => resource.IsHere) ? null : run.Fault;
            End(run, fault?.Code ?? (int)DownloadStatus.Succeed, fault?.Message ?? "");
        }
    }

    /// <summary>Files that rest count for their own package only: a bad server holds no other one up.</summary>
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

    /// <summary>Tells how far everything is, ten times a second at most, for as long as something is under way.</summary>
    static async Task Report()
    {
        while (true)
        {
            await Task.Delay(betweenReports);
            (BatchRun Run, long Fetched)[] current;
            (PackageSession Session, Resource[] Counted)[] sessions;
            lock (gate)
            {
                // Servers that have fallen silent leave room for others.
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
