/*
 * Bundles one FileDownload for each configured file and turns their reports into events for the
 * single files and for the whole task. ReportFile moves each report to the CallbackQueue, where
 * the file's event is raised first and the status of the task is then derived from all files. The
 * task ends when a report finds no file running, and GetFinalStatus picks the result. Pause and
 * Cancel therefore only pass the request on, and isRunning keeps later reports from ending the
 * task again.
 */
namespace Kaldor;

public sealed class DownloadMultiTaskConfig
{
    public List<DownloadTaskConfig> TaskConfigs = [];
    public bool ShowNotification;
    public string NotificationName = "";
}

public delegate void DownloadMultiEventHandler(DownloadMultiInfo downloadInfo);

/// <summary>
/// Downloads several files that are started, paused and canceled together. The inherited events are raised for each file, and the
/// "Multi" events for the whole task.
/// </summary>
public sealed class DownloadMultiTask : DownloadBaseTask
{
    readonly DownloadMultiTaskConfig config;
    readonly FileDownload[] downloads;
    /// <summary>
    /// Comes from the same counter as the IDs of the files, so it differs from those in the file
    /// events.
    /// </summary>
    readonly int id = FileDownload.NextId();

    /// <summary>Whether the task has been started and has not ended yet.</summary>
    bool isRunning;

    internal DownloadMultiTask(DownloadMultiTaskConfig config)
    {
        this.config = config;
        downloads = [.. config.TaskConfigs.Select(fileConfig => new FileDownload(fileConfig, ReportFile))];
    }

    public event DownloadMultiEventHandler? DownloadMultiStartEvent;
    public event DownloadMultiEventHandler? DownloadMultiPauseEvent;
    public event DownloadMultiEventHandler? DownloadMultiDeleteEvent;
    public event DownloadMultiEventHandler? DownloadMultiProgressEvent;
    public event DownloadMultiEventHandler? DownloadMultiSuccessEvent;
    public event DownloadMultiEventHandler? DownloadMultiFailedEvent;

    /// <summary>Updates <see cref="DownloadBaseTask.downloadMultiInfo"/> and returns it.</summary>
    public DownloadMultiInfo QueryDownloadInfo()
    {
        UpdateDownloadMultiInfo(Summarize());
        return downloadMultiInfo;
    }

    public override int GetTaskId() => id;

    public override void Start()
    {
        if (isRunning)
            return;
        // Set here and not only in the queued report, so that a second call before the queue runs
        // does nothing.
        isRunning = true;
        // Queued before the files start, so that it precedes their reports. Without files, no file
        // report would end the task, so an empty task reports success instead of a start.
        CallbackQueue.Add(() => ReportStatus(downloads.Length == 0 ? DownloadStatus.Succeed : DownloadStatus.Start));
        foreach (FileDownload download in downloads)
            download.Start();
    }

    public override void Pause()
    {
        foreach (FileDownload download in downloads)
            download.Pause();
    }

    public override void Cancel(bool deleteFile)
    {
        foreach (FileDownload download in downloads)
            download.Cancel(deleteFile);
    }

    public override bool IsDownloading() => downloads.Any(download => download.IsRunning);

    /// <summary>
    /// The status of the last report, which can lag behind IsDownloading until the queue has run.
    /// </summary>
    public override int GetDownloadStatus() => (int)downloadMultiInfo.Status;

    public override void SetThrottleNetSpeed(long throttleNetSpeed, int throttleSmoothness, bool throttleOnlyForeground)
    {
        // Each file gets an equal, fixed share: 900 for three files gives 300 each, even when only
        // one still runs.
        foreach (FileDownload download in downloads)
            download.MaxBytesPerSecond = throttleNetSpeed / downloads.Length;
    }

    public void InvokeMultiEvent(DownloadStatus status, DownloadMultiInfo info)
    {
        var handler = status switch
        {
            DownloadStatus.Start => DownloadMultiStartEvent,
            DownloadStatus.Progress => DownloadMultiProgressEvent,
            DownloadStatus.Paused => DownloadMultiPauseEvent,
            DownloadStatus.Succeed => DownloadMultiSuccessEvent,
            DownloadStatus.Failed => DownloadMultiFailedEvent,
            DownloadStatus.Canceled => DownloadMultiDeleteEvent,
            _ => null,
        };
        handler?.Invoke(info);
    }

    /// <summary>
    /// Called while the file's lock is held, so the events are raised later from the queue. If
    /// Pause ends all files at once, the first queued report already finds none running and ends
    /// the task; the later ones raise only file events.
    /// </summary>
    void ReportFile(DownloadInfo info) =>
        CallbackQueue.Add(() =>
        {
            UpdateDownloadInfo(info);
            InvokeEvent(info.Status, downloadInfo);
            if (isRunning && downloads.Any(download => download.IsRunning))
                ReportStatus(DownloadStatus.Progress);
            else if (isRunning)
                ReportStatus(GetFinalStatus([.. downloads.Select(download => download.Info.Status)]));
        });

    void ReportStatus(DownloadStatus status)
    {
        // Running statuses are positive and results negative: Progress (4) keeps the task running,
        // Paused (-2) ends it.
        isRunning = status > 0;
        DownloadMultiInfo summary = Summarize();
        summary.Status = status;
        UpdateDownloadMultiInfo(summary);
        InvokeMultiEvent(status, downloadMultiInfo);
    }

    /// <summary>
    /// A failure outranks a cancellation, which outranks a pause: Succeed, Canceled and Failed
    /// together give Failed.
    /// </summary>
    static DownloadStatus GetFinalStatus(DownloadStatus[] statuses) =>
        statuses.All(status => status == DownloadStatus.Succeed) ? DownloadStatus.Succeed
        : statuses.Contains(DownloadStatus.Failed) ? DownloadStatus.Failed
        : statuses.Contains(DownloadStatus.Canceled) ? DownloadStatus.Canceled
        : DownloadStatus.Paused;

    DownloadMultiInfo Summarize()
    {
        DownloadInfo[] infos = [.. downloads.Select(download => download.Info)];
        // The first in the order of the configuration, not in time.
        var failed = infos.FirstOrDefault(info => info.Status == DownloadStatus.Failed);
        return new()
        {
            TaskId = id,
            Status = downloadMultiInfo.Status,
            ShowNotification = config.ShowNotification,
            NotificationName = config.NotificationName,
            DownloadedSize = infos.Sum(info => info.DownloadedSize),
            TotalSize = infos.Sum(info => Math.Max(0, info.TotalSize)),
            TotalFilesCount = infos.Length,
            DownloadedFilesCount = infos.Count(info => info.Status == DownloadStatus.Succeed),
            transientSpeed = infos.Sum(info => info.TransientSpeed),
            failedId = failed?.TaskId ?? 0,
            ErrorCode = failed?.ErrorCode ?? 0,
            ErrorMsg = failed?.ErrorMsg ?? "",
        };
    }
}
