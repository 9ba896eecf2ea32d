namespace Kaldor;

/// <summary>The settings for the download of a file.</summary>
public sealed class DownloadTaskConfig
{
    public string URL = "";

    /// <summary>The expected MD5 hash of the file, or an empty string if it is unknown.</summary>
    public string Md5 = "";

    /// <summary>The directory for the file, or its full path, which must end with the name.</summary>
    public string SavePath = "";

    /// <summary>The name of the file. If it is empty, the name in the URL is used.</summary>
    public string Name = "";

    /// <summary>The offset of the first byte to download.</summary>
    public long StartOffset;

    /// <summary>The offset of the last byte to download, or -1 for the end of the file.</summary>
    public long EndOffset = -1;

    /// <summary>The number of attempts for the host in the URL.</summary>
    public int RetryCount = 3;
    public int BackupHostRetryCount = 3;

    /// <summary>Other hosts with the same file.</summary>
    public List<string>? BackupHosts;

    /// <summary>Has no effect on this platform, like the settings for notifications.</summary>
    public bool OnlyWifi;

    /// <summary>The maximum speed in bytes per second, or 0 for no limit.</summary>
    public long ThrottleNetSpeed;
    public int ThrottleSmoothness;
    public bool ThrottleOnlyForeground;

    /// <summary>
    /// The expected number of bytes to download, or 0 if it is unknown. Not used if <see cref="EndOffset"/> is set.
    /// </summary>
    public long ExpectFileLength;

    /// <summary>
    /// Whether to download the file even if the correct file exists already. Without an MD5 hash, the file is always
    /// downloaded.
    /// </summary>
    public bool OverWrite;
    public string DownloadSetting = "";
    public bool ShowNotification;
    public string NotificationName = "";
}
