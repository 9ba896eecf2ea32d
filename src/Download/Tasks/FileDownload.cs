using System.Collections.Concurrent;
using Ambrix.AssetBundles;
using static Kaldor.KaldorDownloadErrorCode;

namespace Kaldor;

/// <summary>
/// Downloads one file. The download can be paused and started repeatedly. Every start has exactly one end, which is reported like
/// all other changes.
/// </summary>
/// <param name="changed">Called after each change with the current state. Can be called on any thread.</param>
sealed class FileDownload(DownloadTaskConfig config, Action<DownloadInfo> changed)
{
    const int MostAtOnce = 8;

    static readonly TimeSpan betweenReports = TimeSpan.FromMilliseconds(100);

    /// <summary>
    /// The slots for concurrent downloads by server, so that a server that does not respond delays no files from other servers.
    /// </summary>
    static readonly ConcurrentDictionary<string, SemaphoreSlim> placesOf = new();

    static int latestId;

    readonly Lock gate = new();
    readonly SpeedLimit limit = new() { BytesPerSecond = config.ThrottleNetSpeed };
    readonly string name = NameOf(config);

    /// <summary>The path of the file, or null if the name leads out of the directory.</summary>
    readonly string? target = TargetOf(config);
    Task latest = Task.CompletedTask;

    /// <summary>Cancels the current run. Null if the download is not running.</summary>
    CancellationTokenSource? running;
    Transfer? transfer;
    DownloadStatus status;
    DownloadFault? fault;
    int speed;

    public int Id { get; } = NextId();

    public long BytesPerSecond
    {
        set => limit.BytesPerSecond = value;
    }

    public bool IsRunning
    {
        get
        {
            lock (gate)
                return running is not null;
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
                    FileName = name,
                    FilePath = target ?? "",
                    Md5 = config.Md5,
                    URL = config.URL,
                    CurrentHost = transfer?.Host ?? "",
                    DownloadedSize = transfer?.Received ?? 0,
                    TotalSize = transfer?.Size ?? (config.ExpectFileLength > 0 ? config.ExpectFileLength : -1),
                    TransientSpeed = running is null ? 0 : speed,
                    ErrorCode = fault?.Code ?? kNoError,
                    ErrorMsg = fault?.Message ?? "",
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
            if (running is not null)
                return;
            running = new();
            fault = null;
            CancellationTokenSource run = running;
            Tell(run, DownloadStatus.Prepare);
            latest = latest.ContinueWith(_ => Run(run), TaskScheduler.Default).Unwrap();
        }
    }

    /// <summary>Pauses the download. The next start continues it.</summary>
    public void Pause()
    {
        lock (gate)
            if (running is { } run)
                End(run, DownloadStatus.Paused);
    }

    /// <param name="deleteFile">Whether to delete the received data, including a complete file.</param>
    public void Cancel(bool deleteFile)
    {
        lock (gate)
        {
            if (running is not null || status != DownloadStatus.Canceled)
                End(running ??= new(), DownloadStatus.Canceled);
            if (!deleteFile || target is null)
                return;
            latest = latest.ContinueWith(_ => Delete(target), TaskScheduler.Default);
            transfer = null;
        }
    }

    async Task Run(CancellationTokenSource run)
    {
        string server = FileSource.WebAddress(config.URL)?.Authority ?? "";
        SemaphoreSlim places = placesOf.GetOrAdd(server, _ => new(MostAtOnce));
        try
        {
            await places.WaitAsync(run.Token);
            try
            {
                Tell(run, DownloadStatus.Start);
                await Fetch(run);
            }
            finally
            {
                places.Release();
            }
            End(run, DownloadStatus.Succeed);
        }
        catch (OperationCanceledException) { }
        catch (Exception e)
        {
            End(run, DownloadStatus.Failed, DownloadFault.Of(e));
        }
    }

    async Task Fetch(CancellationTokenSource run)
    {
        Uri address = FileSource.WebAddress(config.URL) ?? throw Refused(kUrlInvalid, $"\"{config.URL}\" is not a web address.");
        if (target is null)
            throw Refused(kSavePathCreateFailed, $"\"{name}\" is not a valid file name.");
        string md5 = config.Md5.ToLowerInvariant();
        if (!config.OverWrite && md5 != "" && File.Exists(target) && ArrivedFile.GetMd5(target) == md5)
            return;
        var source = new FileSource(address)
        {
            Backups = FileSource.OnHosts(address, config.BackupHosts),
            Md5 = md5,
            Size =
                config.EndOffset >= 0 ? config.EndOffset - config.StartOffset + 1
                : config.ExpectFileLength > 0 ? config.ExpectFileLength
                : -1,
            Start = config.StartOffset,
            End = config.EndOffset,
            Tries = config.RetryCount,
            BackupTries = config.BackupHostRetryCount,
        };
        var transfer = new Transfer(source, limit) { Changed = now => Tell(run, now) };
        lock (gate)
        {
            if (run != running)
                return;
            this.transfer = transfer;
        }
        using var part = PartFile.Open(target + ".part", hasDigest: md5 != "");
        using var reporting = CancellationTokenSource.CreateLinkedTokenSource(run.Token);
        _ = Report(run, transfer, reporting.Token);
        try
        {
            await transfer.Run(part, run.Token);
        }
        catch (Exception e)
        {
            if (e is DownloadFault fault)
                DownloadLog.Failed(address, fault);
            if (part.Length == 0)
                part.Delete();
            throw;
        }
        finally
        {
            reporting.Cancel();
        }
        part.MoveTo(target);
        // Delete incomplete files that other tasks and clients may have left.
        PartFile.DeleteAll(target + ".part");
    }

    async Task Report(CancellationTokenSource run, Transfer transfer, CancellationToken stop)
    {
        var meter = new SpeedMeter();
        while (!stop.IsCancellationRequested)
        {
            speed = (int)Math.Min(int.MaxValue, meter.Measure(transfer.Fetched));
            await Task.Delay(betweenReports, stop).ConfigureAwait(ConfigureAwaitOptions.SuppressThrowing);
            if (!stop.IsCancellationRequested && transfer.Fetched > 0)
                Tell(run, DownloadStatus.Progress);
        }
    }

    /// <summary>Reports the status of a run, unless the run has ended.</summary>
    void Tell(CancellationTokenSource run, DownloadStatus now)
    {
        lock (gate)
        {
            if (run != running)
                return;
            status = now;
            changed(Info);
        }
    }

    /// <summary>Ends a run, unless it has ended already.</summary>
    void End(CancellationTokenSource run, DownloadStatus end, DownloadFault? problem = null)
    {
        lock (gate)
        {
            if (run != running)
                return;
            run.CancelAsync();
            running = null;
            status = end;
            fault = problem;
            changed(Info);
        }
    }

    static string NameOf(DownloadTaskConfig config) =>
        config.Name != "" ? config.Name : Path.GetFileName(FileSource.WebAddress(config.URL)?.LocalPath) ?? "";

    static string? TargetOf(DownloadTaskConfig config)
    {
        if (SafePath.Below(NameOf(config)) is not { } name)
            return null;
        string path = Path.GetFullPath(config.SavePath, AssetPathHelper.MakePersistentLoadPath(""));
        return path.EndsWith('/' + name, StringComparison.Ordinal) ? path : Path.Combine(path, name);
    }

    static void Delete(string target)
    {
        PartFile.DeleteAll(target + ".part");
        File.Delete(target);
    }

    static DownloadFault Refused(int code, string message) => new(FaultKind.Refused, code, message);
}
