/*
 * Downloads one file in a series of runs, each identified by its CancellationTokenSource. Start
 * appends Run to latestOperation; Run waits for a slot of the server, and DownloadFile transfers
 * the data to a ".part" file and then moves it to the target path. Pause and Cancel end the run at
 * once through EndRun, while its work may still wind down in the background. Status changes
 * therefore check under the lock that their run is still currentRun, which drops late reports and
 * gives each run a single end.
 */
using System.Collections.Concurrent;
using Ambrix.AssetBundles;
using static Kaldor.KaldorDownloadErrorCode;

namespace Kaldor;

/// <summary>
/// Downloads one file. The download can be paused and started repeatedly. Every start has exactly one end, which is reported like
/// all other changes.
/// </summary>
/// <param name="onChange">Called after each change with the current state. Can be called on any thread.</param>
sealed class FileDownload(DownloadTaskConfig config, Action<DownloadInfo> onChange)
{
    const int MaxDownloadsPerServer = 8;

    static readonly TimeSpan reportInterval = TimeSpan.FromMilliseconds(100);

    /// <summary>
    /// The slots for concurrent downloads by server, so that a server that does not respond delays no files from other servers.
    /// </summary>
    static readonly ConcurrentDictionary<string, SemaphoreSlim> slotsByServer = new();

    /// <summary>
    /// Incremented before use, so IDs start at 1 and 0 can mean that there is no task.
    /// </summary>
    static int latestId;

    /// <summary>
    /// Guards the current run, its status and its error. Methods that hold it enter it again, as
    /// SetStatus does through Info, which this lock allows on the same thread.
    /// </summary>
    readonly Lock gate = new();
    readonly SpeedLimit speedLimit = new() { BytesPerSecond = config.ThrottleNetSpeed };
    readonly string fileName = GetFileName(config);

    /// <summary>The path of the file, or null if the file name is missing or leads out of the directory.</summary>
    readonly string? targetPath = GetTargetPath(config);
    /// <summary>
    /// The end of a chain of runs and deletions. Each waits for the one before, so that no two of
    /// them use the part file at once.
    /// </summary>
    Task latestOperation = Task.CompletedTask;

    /// <summary>Cancels the current run. Null if the download is not running.</summary>
    CancellationTokenSource? currentRun;
    /// <summary>
    /// Kept after a run ends, so that Info still shows the sizes of a paused or complete download.
    /// </summary>
    Transfer? transfer;
    DownloadStatus status;
    DownloadException? error;
    int speed;

    public int Id { get; } = NextId();

    public long MaxBytesPerSecond
    {
        set => speedLimit.BytesPerSecond = value;
    }

    public bool IsRunning
    {
        get
        {
            lock (gate)
                return currentRun is not null;
        }
    }

    public DownloadInfo Info
    {
        get
        {
            lock (gate)
                return new()
                {
                    TaskId = Id,
                    Status = status,
                    FileName = fileName,
                    FilePath = targetPath ?? "",
                    Md5 = config.Md5,
                    URL = config.URL,
                    CurrentHost = transfer?.Host ?? "",
                    DownloadedSize = transfer?.ReceivedBytes ?? 0,
                    TotalSize = transfer?.Size ?? (config.ExpectFileLength > 0 ? config.ExpectFileLength : -1),
                    TransientSpeed = currentRun is null ? 0 : speed,
                    ErrorCode = error?.Code ?? kNoError,
                    ErrorMsg = error?.Message ?? "",
                    ShowNotification = config.ShowNotification,
                    NotificationName = config.NotificationName,
                };
        }
    }

    /// <summary>Returns a task ID that is unique in this run.</summary>
    public static int NextId() => Interlocked.Increment(ref latestId);

    public void Start()
    {
        lock (gate)
        {
            if (currentRun is not null)
                return;
            currentRun = new();
            error = null;
            // The continuation needs its own reference, because currentRun may be null or a newer
            // run by the time it starts.
            CancellationTokenSource run = currentRun;
            SetStatus(run, DownloadStatus.Prepare);
            // Unwrap makes the chain wait for the whole run instead of only its first await.
            latestOperation = latestOperation.ContinueWith(_ => Run(run), TaskScheduler.Default).Unwrap();
        }
    }

    /// <summary>Pauses the download. The next start continues it.</summary>
    public void Pause()
    {
        lock (gate)
            if (currentRun is { } run)
                EndRun(run, DownloadStatus.Paused);
    }

    /// <param name="deleteFile">Whether to delete the received data, including a complete file.</param>
    public void Cancel(bool deleteFile)
    {
        lock (gate)
        {
            // An idle, paused or finished download gets a run just to end it, because EndRun
            // accepts only the current one. Canceling again reports nothing but can still delete
            // the files.
            if (currentRun is not null || status != DownloadStatus.Canceled)
                EndRun(currentRun ??= new(), DownloadStatus.Canceled);
            if (!deleteFile || targetPath is null)
                return;
            // Waits for the canceled run, which may still have the part file open.
            latestOperation = latestOperation.ContinueWith(_ => DeleteFile(targetPath), TaskScheduler.Default);
            transfer = null;
        }
    }

    async Task Run(CancellationTokenSource run)
    {
        string server = FileSource.ParseWebAddress(config.URL)?.Authority ?? "";
        SemaphoreSlim slots = slotsByServer.GetOrAdd(server, _ => new(MaxDownloadsPerServer));
        try
        {
            // Outside the inner try, because a run that is canceled while waiting holds no slot to
            // release.
            await slots.WaitAsync(run.Token);
            try
            {
                SetStatus(run, DownloadStatus.Start);
                await DownloadFile(run);
            }
            finally
            {
                slots.Release();
            }
            EndRun(run, DownloadStatus.Succeed);
        }
        catch (OperationCanceledException) { }
        catch (Exception e)
        {
            EndRun(run, DownloadStatus.Failed, DownloadException.FromException(e));
        }
    }

    async Task DownloadFile(CancellationTokenSource run)
    {
        Uri address =
            FileSource.ParseWebAddress(config.URL) ?? throw CreateError(kUrlInvalid, $"\"{config.URL}\" is not a web address.");
        if (targetPath is null)
            throw CreateError(kSavePathCreateFailed, $"\"{fileName}\" is not a valid file name.");
        // GetMd5 returns lowercase digits, and the comparison below is exact.
        string md5 = config.Md5.ToLowerInvariant();
        if (!config.OverWrite && md5 != "" && File.Exists(targetPath) && CompletedFile.GetMd5(targetPath) == md5)
            return;
        // Both offsets are inclusive: 100 to 199 gives a size of 100.
        var source = new FileSource(address)
        {
            BackupAddresses = FileSource.GetBackupAddresses(address, config.BackupHosts),
            Md5 = md5,
            Size =
                config.EndOffset >= 0 ? config.EndOffset - config.StartOffset + 1
                : config.ExpectFileLength > 0 ? config.ExpectFileLength
                : -1,
            StartOffset = config.StartOffset,
            EndOffset = config.EndOffset,
            MaxAttempts = config.RetryCount,
            MaxBackupAttempts = config.BackupHostRetryCount,
        };
        var transfer = new Transfer(source, speedLimit) { OnStatusChanged = newStatus => SetStatus(run, newStatus) };
        lock (gate)
        {
            // Otherwise, a run that has already ended could bring back the transfer that Cancel
            // has cleared.
            if (run != currentRun)
                return;
            this.transfer = transfer;
        }
        using var part = PartFile.Open(targetPath + ".part", needsHash: md5 != "");
        using var reportCancellation = CancellationTokenSource.CreateLinkedTokenSource(run.Token);
        _ = ReportProgress(run, transfer, reportCancellation.Token);
        try
        {
            await transfer.Run(part, run.Token);
        }
        catch (Exception e)
        {
            if (e is DownloadException downloadError)
                DownloadLog.LogFailure(address, downloadError);
            // A part file with data stays, so that the next start can continue it.
            if (part.Length == 0)
                part.Delete();
            throw;
        }
        finally
        {
            reportCancellation.Cancel();
        }
        // Reached only if the transfer has ended without an exception.
        part.MoveTo(targetPath);
        // Delete incomplete files that other tasks and clients may have left.
        PartFile.DeleteAll(targetPath + ".part");
    }

    async Task ReportProgress(CancellationTokenSource run, Transfer transfer, CancellationToken cancellationToken)
    {
        var meter = new SpeedMeter();
        while (!cancellationToken.IsCancellationRequested)
        {
            speed = (int)Math.Min(int.MaxValue, meter.Measure(transfer.TransferredBytes));
            // A canceled delay returns normally, so the loop ends without an exception.
            await Task.Delay(reportInterval, cancellationToken).ConfigureAwait(ConfigureAwaitOptions.SuppressThrowing);
            // Until data has been transferred, statuses such as Connected are not replaced.
            if (!cancellationToken.IsCancellationRequested && transfer.TransferredBytes > 0)
                SetStatus(run, DownloadStatus.Progress);
        }
    }

    /// <summary>Reports the status of a run, unless the run has ended.</summary>
    void SetStatus(CancellationTokenSource run, DownloadStatus newStatus)
    {
        lock (gate)
        {
            if (run != currentRun)
                return;
            status = newStatus;
            // Called inside the lock, so that reports arrive in the order of the changes. The
            // receiver must not block here.
            onChange(Info);
        }
    }

    /// <summary>Ends a run, unless it has ended already.</summary>
    void EndRun(CancellationTokenSource run, DownloadStatus finalStatus, DownloadException? runError = null)
    {
        lock (gate)
        {
            if (run != currentRun)
                return;
            // Runs the callbacks of the token on other threads instead of here under the lock.
            run.CancelAsync();
            // Cleared before the report, so that the receiver sees IsRunning as false and a speed
            // of 0.
            currentRun = null;
            status = finalStatus;
            error = runError;
            onChange(Info);
        }
    }

    /// <summary>
    /// Without a configured name, the path "/files/data.bin?v=2" gives "data.bin", and an invalid
    /// address gives an empty name.
    /// </summary>
    static string GetFileName(DownloadTaskConfig config) =>
        config.Name != "" ? config.Name : Path.GetFileName(FileSource.ParseWebAddress(config.URL)?.LocalPath) ?? "";

    static string? GetTargetPath(DownloadTaskConfig config)
    {
        if (SafePath.Normalize(GetFileName(config)) is not { } name)
            return null;
        // A relative SavePath starts at the persistent load path; an absolute one is kept.
        string path = Path.GetFullPath(config.SavePath, AssetPathHelper.MakePersistentLoadPath(""));
        // For the name "a.bin", "/d/a.bin" stays as it is and "/d" becomes "/d/a.bin". The slash
        // keeps "/d/xa.bin" from matching.
        return path.EndsWith('/' + name, StringComparison.Ordinal) ? path : Path.Combine(path, name);
    }

    static void DeleteFile(string path)
    {
        PartFile.DeleteAll(path + ".part");
        File.Delete(path);
    }

    static DownloadException CreateError(int code, string message) => new(DownloadErrorKind.Unavailable, code, message);
}
