using Engine;
using Engine.Events;

namespace Kaldor;

/// <summary>Downloads one file.</summary>
[ScriptApi]
public sealed class DownloadTask : DownloadBaseTask, IRepeatable
{
    readonly FileDownload download;
    int canQueueProgress = 1;

    /// <summary>The number of reports that have not been processed yet.</summary>
    int queuedReports;

    internal DownloadTask(DownloadTaskConfig config) => download = new(config, QueueReport);

    /// <summary>Updates <see cref="DownloadBaseTask.downloadInfo"/> and returns it.</summary>
    public DownloadInfo QueryDownloadInfo()
    {
        UpdateDownloadInfo(download.Info);
        return downloadInfo;
    }

    bool IRepeatable.IsOver => !download.IsRunning && queuedReports == 0;

    public override int GetTaskId() => download.Id;

    public override void Start() => download.Start();

    public override void Pause() => download.Pause();

    public override void Cancel(bool deleteFile) => download.Cancel(deleteFile);

    public override bool IsDownloading() => download.IsRunning;

    public override int GetDownloadStatus() => (int)download.Info.Status;

    public override void SetThrottleNetSpeed(long throttleNetSpeed, int throttleSmoothness, bool throttleOnlyForeground) =>
        download.MaxBytesPerSecond = throttleNetSpeed;

    /// <summary>Queues a report for the main thread. At most one progress report is queued at a time.</summary>
    void QueueReport(DownloadInfo info)
    {
        bool isProgress = info.Status == DownloadStatus.Progress;
        if (isProgress && Interlocked.Exchange(ref canQueueProgress, 0) == 0)
            return;
        Interlocked.Increment(ref queuedReports);
        CallbackQueue.Add(() =>
        {
            if (isProgress)
                Interlocked.Exchange(ref canQueueProgress, 1);
            UpdateDownloadInfo(info);
            InvokeEvent(info.Status, downloadInfo);
            Interlocked.Decrement(ref queuedReports);
        });
    }
}
