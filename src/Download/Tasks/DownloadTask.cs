using Engine;
using Engine.Events;

namespace Kaldor;

/// <summary>Downloads one file.</summary>
[ScriptApi]
public sealed class DownloadTask : DownloadBaseTask, IRepeatable
{
    readonly FileDownload file;
    int isTold = 1;

    /// <summary>The number of reports that have not been processed yet.</summary>
    int untold;

    internal DownloadTask(DownloadTaskConfig config) => file = new(config, Tell);

    /// <summary>Updates <see cref="DownloadBaseTask.downloadInfo"/> and returns it.</summary>
    public DownloadInfo QueryDownloadInfo()
    {
        UpdateDownloadInfo(file.Info);
        return downloadInfo;
    }

    bool IRepeatable.IsOver => !file.IsRunning && untold == 0;

    public override int GetTaskId() => file.Id;

    public override void Start() => file.Start();

    public override void Pause() => file.Pause();

    public override void Cancel(bool deleteFile) => file.Cancel(deleteFile);

    public override bool IsDownloading() => file.IsRunning;

    public override int GetDownloadStatus() => (int)file.Info.Status;

    public override void SetThrottleNetSpeed(long throttleNetSpeed, int throttleSmoothness, bool throttleOnlyForeground) =>
        file.BytesPerSecond = throttleNetSpeed;

    /// <summary>Queues a report for the main thread. At most one progress report is queued at a time.</summary>
    void Tell(DownloadInfo info)
    {
        bool isProgress = info.Status == DownloadStatus.Progress;
        if (isProgress && Interlocked.Exchange(ref isTold, 0) == 0)
            return;
        Interlocked.Increment(ref untold);
        Reports.Add(() =>
        {
            if (isProgress)
                Interlocked.Exchange(ref isTold, 1);
            UpdateDownloadInfo(info);
            InvokeEvent(info.Status, downloadInfo);
            Interlocked.Decrement(ref untold);
        });
    }
}
