namespace Kaldor;

/// <summary>The download of a package file. All batches that need the file share it.</summary>
sealed class ResourceDownload(Package package, Resource resource)
{
    readonly CancellationTokenSource cancellation = new();
    readonly Transfer transfer = new(resource.Source! with { MaxAttempts = package.MaxAttempts }, package.Limit)
    {
        ReceivedBytes = resource.PartBytes,
        OnIdle = DownloadQueue.Refresh,
    };

    public Package Package => package;
    public Resource Resource => resource;
    public List<BatchRun> Runs { get; } = [];

    /// <summary>Gets the number of bytes of the file that exist, including those from earlier downloads.</summary>
    public long ReceivedBytes => transfer.ReceivedBytes;

    /// <summary>Gets the number of bytes received over the network.</summary>
    public long TransferredBytes => transfer.TransferredBytes;

    public bool IsIdle => transfer.IsIdle;

    public bool IsStopping => cancellation.IsCancellationRequested;

    public int Priority => Runs.Count == 0 ? int.MinValue : Runs.Max(run => run.Batch.Priority);

    /// <summary>
    /// Stops the download. The received data is kept, and the next download continues with it. The download ends asynchronously,
    /// because the caller holds the lock of the queue.
    /// </summary>
    public void Stop() => cancellation.CancelAsync();

    /// <summary>Downloads the file. Returns the error, or null if the download succeeded or was stopped.</summary>
    public async Task<DownloadException?> Run()
    {
        try
        {
            if (!package.HasFile(resource))
            {
                using var part = PartFile.Open(package.GetPartPath(resource), needsHash: true);
                await transfer.Run(part, cancellation.Token);
                package.SaveFile(part, resource);
            }
            resource.IsDownloaded = true;
            return null;
        }
        catch (OperationCanceledException)
        {
            return null;
        }
        catch (Exception e)
        {
            var error = DownloadException.FromException(e);
            DownloadLog.LogFailure(resource.Source!.Address, error);
            return error;
        }
    }
}
