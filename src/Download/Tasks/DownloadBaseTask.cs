namespace Kaldor;

public delegate void DownloadStartEventHandler(DownloadInfo downloadInfo);

public delegate void DownloadPauseEventHandler(DownloadInfo downloadInfo);

public delegate void DownloadDeleteEventHandler(DownloadInfo downloadInfo);

/// <summary>Comes ten times a second at most.</summary>
public delegate void DownloadProgressEventHandler(DownloadInfo downloadInfo);

public delegate void DownloadSuccessEventHandler(DownloadInfo downloadInfo);

public delegate void DownloadFailedEventHandler(DownloadInfo downloadInfo);

/// <summary>
/// A download that a script controls, on the main thread. What is known about it stands in its records, which are brought up to
/// date before each event.
/// </summary>
public abstract class DownloadBaseTask
{
    public DownloadInfo downloadInfo = new();
    public DownloadMultiInfo downloadMultiInfo = new();
    public DownloadBatchInfo downloadBatchInfo = new();

    public event DownloadStartEventHandler? DownloadStartEvent;
    public event DownloadPauseEventHandler? DownloadPauseEvent;

    /// <summary>The download was cancelled.</summary>
    public event DownloadDeleteEventHandler? DownloadDeleteEvent;
    public event DownloadProgressEventHandler? DownloadProgressEvent;
    public event DownloadSuccessEventHandler? DownloadSuccessEvent;
    public event DownloadFailedEventHandler? DownloadFailedEvent;

    public abstract int GetTaskId();

    public abstract void Start();

    /// <summary>Ends the download for now; the next start goes on from there.</summary>
    public abstract void Pause();

    /// <param name="deleteFile">Also delete what has arrived, be it whole or not.</param>
    public abstract void Cancel(bool deleteFile);

    public abstract bool IsDownloading();

    /// <summary>A <see cref="DownloadStatus"/>.</summary>
    public abstract int GetDownloadStatus();

    /// <param name="throttleNetSpeed">In bytes a second; 0 for no limit. The other two have no effect here.</param>
    public abstract void SetThrottleNetSpeed(long throttleNetSpeed, int throttleSmoothness, bool throttleOnlyForeground);

    /// <summary>For phones. It has no effect here.</summary>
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

    /// <summary>Raises the event that belongs to a status, if there is one.</summary>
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
