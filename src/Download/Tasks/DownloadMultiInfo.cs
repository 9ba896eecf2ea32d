/*
 * Holds the combined state of a task with several files as plain values: counts and sums over its
 * files, plus the error of one failed file.
 */
using Engine;

namespace Kaldor;

/// <summary>Information about the download of several files.</summary>
[ScriptApi]
public sealed class DownloadMultiInfo
{
    public int TaskId;
    public DownloadStatus Status;
    public bool ShowNotification;
    public string NotificationName = "";
    public long DownloadedSize;
    /// <summary>
    /// Files of unknown size add 0, so sizes of 500 and -1 give 500, and the total can grow during
    /// the download.
    /// </summary>
    public long TotalSize;
    public int TotalFilesCount;
    public int DownloadedFilesCount;
    public int transientSpeed;

    /// <summary>The task ID of the first file that failed, or 0.</summary>
    public int failedId;
    public int ErrorCode;
    public string ErrorMsg = "";

    /// <summary>
    /// Overwrites this object in place; a field left out here would keep its old value.
    /// </summary>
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
