namespace Kaldor;

/// <summary>One file of a package on its way, for every batch that waits for it.</summary>
sealed class Fetch(Package package, Resource resource)
{
    readonly CancellationTokenSource stopping = new();
    readonly Transfer transfer = new(resource.Source! with { Tries = package.Tries }, package.Limit)
    {
        Received = resource.PartBytes,
        Rested = DownloadQueue.Refresh,
    };

    public Package Package => package;
    public Resource Resource => resource;
    public List<BatchRun> Runs { get; } = [];

    /// <summary>The bytes of the file that are here.</summary>
    public long Received => transfer.Received;

    /// <summary>The bytes that came over the line.</summary>
    public long Fetched => transfer.Fetched;

    public bool IsResting => transfer.IsResting;

    public bool IsStopping => stopping.IsCancellationRequested;

    public int Priority => Runs.Count == 0 ? int.MinValue : Runs.Max(run => run.Batch.Priority);

    /// <summary>
    /// What has arrived stays; the next fetch goes on from there. The end comes later: whoever stops it holds the queue's lock.
    /// </summary>
    public void Stop() => stopping.CancelAsync();

    /// <summary>Answers what went wrong; null when nothing did, and when it was stopped.</summary>
    public async Task<DownloadFault?> Run()
    {
        try
        {
            if (!package.Holds(resource))
            {
                using var part = PartFile.Open(package.PartOf(resource), hasDigest: true);
                await transfer.Run(part, stopping.Token);
                package.Take(part, resource);
            }
            resource.IsHere = true;
            return null;
        }
        catch (OperationCanceledException)
        {
            return null;
        }
        catch (Exception e)
        {
            var fault = DownloadFault.Of(e);
            DownloadLog.Failed(resource.Source!.Address, fault);
            return fault;
        }
    }
}
