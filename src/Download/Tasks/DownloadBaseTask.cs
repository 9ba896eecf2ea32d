namespace Kaldor;

public delegate void DownloadStartEventHandler(DownloadInfo downloadInfo);

public delegate void DownloadPauseEventHandler(DownloadInfo downloadInfo);

public delegate void DownloadDeleteEventHandler(DownloadInfo downloadInfo);

/// <summary>Called with the progress, up to ten times per second.</summary>
public delegate void DownloadProgressEventHandler(DownloadInfo downloadInfo);

public delegate void DownloadSuccessEventHandler(DownloadInfo downloadInfo);

public delegate void DownloadFailedEventHandler(DownloadInfo downloadInfo);

/// <summary>
/// The base class for downloads that scripts control on the main thread. The information about the download is updated before
/// each event.
/// </summary>
public abstract class DownloadBaseTask
{
    public DownloadInfo downloadInfo = new();
    public DownloadMultiInfo downloadMultiInfo = new();
    public DownloadBatchInfo downloadBatchInfo = new();

    public event DownloadStartEventHandler? DownloadStartEvent;
    public event DownloadPauseEventHandler? DownloadPauseEvent;

    /// <summary>Raised when the download was canceled.</summary>
    public event DownloadDeleteEventHandler? DownloadDeleteEvent;
    public event DownloadProgressEventHandler? DownloadProgressEvent;
    public event DownloadSuccessEventHandler? DownloadSuccessEvent;
    public event DownloadFailedEventHandler? DownloadFailedEvent;

    public abstract int GetTaskId();

    public abstract void Start();

    /// <summary>Pauses the download. The next start continues it.</summary>
    public abstract void Pause();

    /// <param name="deleteFile">Whether to delete the received data, including a complete file.</param>
    public abstract void Cancel(bool deleteFile);

    public abstract bool IsDownloading();

    /// <summary>Returns the status as a <see cref="DownloadStatus"/> value.</summary>
    public abstract int GetDownloadStatus();

    /// <param name="throttleNetSpeed">
    /// The maximum speed in bytes per second, or 0 for no limit. The other parameters have no effect.
    /// </param>
    public abstract void SetThrottleNetSpeed(long throttleNetSpeed, int throttleSmoothness, bool throttleOnlyForeground);

    /// <summary>Has no effect on this platform.</summary>
    public void SetOnlyWifi(bool onlyWifi) { }

    public void UpdateDownloadInfo(DownloadInfo? record)
    {
        if (record is not null)
            downloadInfo.CopyFrom(record);
    }

    public void UpdateDownloadMultiInfo(DownloadMultiInfo? record)
    {
        if (record is not null)
            downloadMultiInfo.CopyFrom(record);
    }

    public void UpdateDownloadBatchInfo(DownloadBatchInfo? record)
    {
        if (record is not null)
            downloadBatchInfo.CopyFrom(record);
    }

    /// <summary>Raises the event for a status, if there is one.</summary>
    public void InvokeEvent(DownloadStatus status, DownloadInfo info)
    {
        switch (status)
        {
            case DownloadStatus.Start:
                DownloadStartEvent?.Invoke(info);
                break;
            case DownloadStatus.Progress:
                DownloadProgressEvent?.Invoke(info);
                break;
            case DownloadStatus.Paused:
                DownloadPauseEvent?.Invoke(info);
                break;
            case DownloadStatus.Succeed:
                DownloadSuccessEvent?.Invoke(info);
                break;
            case DownloadStatus.Failed:
                DownloadFailedEvent?.Invoke(info);
                break;
            case DownloadStatus.Canceled:
                DownloadDeleteEvent?.Invoke(info);
                break;
        }
    }
}
