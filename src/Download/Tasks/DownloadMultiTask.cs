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
    readonly FileDownload[] files;
    readonly int id = FileDownload.NextId();

    /// <summary>Whether the task has been started and has not ended yet.</summary>
    bool isUnderWay;

    internal DownloadMultiTask(DownloadMultiTaskConfig config)
    {
        this.config = config;
        files = [.. config.TaskConfigs.Select(file => new FileDownload(file, Tell))];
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
        UpdateDownloadMultiInfo(Sum());
        return downloadMultiInfo;
    }

    public override int GetTaskId() => id;

    public override void Start()
    {
        if (isUnderWay)
            return;
        isUnderWay = true;
        Reports.Add(() => TellAll(files.Length == 0 ? DownloadStatus.Succeed : DownloadStatus.Start));
        foreach (FileDownload file in files)
            file.Start();
    }

    public override void Pause()
    {
        foreach (FileDownload file in files)
            file.Pause();
    }

    public override void Cancel(bool deleteFile)
    {
        foreach (FileDownload file in files)
            file.Cancel(deleteFile);
    }

    public override bool IsDownloading() => files.Any(file => file.IsRunning);

    public override int GetDownloadStatus() => (int)downloadMultiInfo.Status;

    public override void SetThrottleNetSpeed(long throttleNetSpeed, int throttleSmoothness, bool throttleOnlyForeground)
    {
        foreach (FileDownload file in files)
            file.BytesPerSecond = throttleNetSpeed / files.Length;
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

    void Tell(DownloadInfo info) =>
        Reports.Add(() =>
        {
            UpdateDownloadInfo(info);
            InvokeEvent(info.Status, downloadInfo);
            if (isUnderWay && files.Any(file => file.IsRunning))
                TellAll(DownloadStatus.Progress);
            else if (isUnderWay)
                TellAll(EndOf([.. files.Select(file => file.Info.Status)]));
        });

    void TellAll(DownloadStatus status)
    {
        isUnderWay = status > 0;
        DownloadMultiInfo sum = Sum();
        sum.Status = status;
        UpdateDownloadMultiInfo(sum);
        InvokeMultiEvent(status, downloadMultiInfo);
    }

    static DownloadStatus EndOf(DownloadStatus[] ends) =>
        ends.All(end => end == DownloadStatus.Succeed) ? DownloadStatus.Succeed
        : ends.Contains(DownloadStatus.Failed) ? DownloadStatus.Failed
        : ends.Contains(DownloadStatus.Canceled) ? DownloadStatus.Canceled
        : DownloadStatus.Paused;

    DownloadMultiInfo Sum()
    {
        DownloadInfo[] infos = [.. files.Select(file => file.Info)];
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
