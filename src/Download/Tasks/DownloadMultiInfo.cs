using Engine;

namespace Kaldor;

/// <summary>What is known about a download of several files.</summary>
[ScriptApi]
public sealed class DownloadMultiInfo
{
    public int TaskId;
    public DownloadStatus Status;
    public bool ShowNotification;
    public string NotificationName = "";
    public long DownloadedSize;
    public long TotalSize;
    public int TotalFilesCount;
    public int DownloadedFilesCount;
    public int transientSpeed;

    /// <summary>The first file that failed.</summary>
    public int failedId;
    public int ErrorCode;
    public string ErrorMsg = "";

    internal void CopyFrom(DownloadMultiInfo other)
    {
        TaskId = other.TaskId;
        Status = other.Status;
        ShowNotification = other.ShowNotification;
        NotificationName = other.NotificationName;
        DownloadedSize = other.DownloadedSize;
        TotalSize = other.TotalSize;
        TotalFilesCount = other.TotalFilesCount;
        DownloadedFilesCount = other.DownloadedFilesCount;
        transientSpeed = other.transientSpeed;
        failedId = other.failedId;
        ErrorCode = other.ErrorCode;
        ErrorMsg = other.ErrorMsg;
    }
}
