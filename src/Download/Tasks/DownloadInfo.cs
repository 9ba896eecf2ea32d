using Engine;

namespace Kaldor;

/// <summary>What is known about the download of one file.</summary>
[ScriptApi]
public sealed class DownloadInfo
{
    public int TaskId;
    public DownloadStatus Status;
    public string FileName = "";

    /// <summary>Where the file lies once it is whole.</summary>
    public string FilePath = "";
    public string Md5 = "";
    public string URL = "";

    /// <summary>The host that was asked last.</summary>
    public string CurrentHost = "";
    public long DownloadedSize;

    /// <summary>-1 until it is known.</summary>
    public long TotalSize;

    /// <summary>In bytes a second.</summary>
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
