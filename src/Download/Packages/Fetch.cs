namespace Kaldor;

/// <summary>The download of a package file. All batches that need the file share it.</summary>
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

    /// <summary>Gets the number of bytes of the file that exist, including those from earlier downloads.</summary>
    public long Received => transfer.Received;

    /// <summary>Gets the number of bytes received over the network.</summary>
    public long Fetched => transfer.Fetched;

    public bool IsResting => transfer.IsResting;

    public bool IsStopping => stopping.IsCancellationRequested;

    public int Priority => Runs.Count == 0 ? int.MinValue : Runs.Max(run => run.Batch.Priority);

    /// <summary>
    /// Stops the download. The received data is kept, and the next download continues with it. The download ends asynchronously,
    /// because the caller holds the lock of the queue.
    /// </summary>
    public void Stop() => stopping.CancelAsync();

    /// <summary>Downloads the file. Returns the error, or null if the download succeeded or was stopped.</summary>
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
