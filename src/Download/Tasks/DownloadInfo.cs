using Engine;

namespace Kaldor;

/// <summary>Information about the download of a file.</summary>
[ScriptApi]
public sealed class DownloadInfo
{
    public int TaskId;
    public DownloadStatus Status;
    public string FileName = "";

    /// <summary>The path of the complete file.</summary>
    public string FilePath = "";
    public string Md5 = "";
    public string URL = "";

    /// <summary>The host of the latest request.</summary>
    public string CurrentHost = "";
    public long DownloadedSize;

    /// <summary>The size of the file in bytes, or -1 if it is unknown.</summary>
    public long TotalSize;

    /// <summary>The current download speed in bytes per second.</summary>
    public int TransientSpeed;
    public int ErrorCode;
    public string ErrorMsg = "";
    public bool ShowNotification;
    public string NotificationName = "";

    internal void CopyFrom(DownloadInfo other)
    {
        TaskId = other.TaskId;
        Status = other.Status;
        FileName = other.FileName;
        FilePath = other.FilePath;
        Md5 = other.Md5;
        URL = other.URL;
        CurrentHost = other.CurrentHost;
        DownloadedSize = other.DownloadedSize;
        TotalSize = other.TotalSize;
        TransientSpeed = other.TransientSpeed;
        ErrorCode = other.ErrorCode;
        ErrorMsg = other.ErrorMsg;
        ShowNotification = other.ShowNotification;
        NotificationName = other.NotificationName;
    }
}
