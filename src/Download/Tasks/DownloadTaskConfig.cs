namespace Kaldor;

/// <summary>What is to be downloaded, and how.</summary>
public sealed class DownloadTaskConfig
{
    public string URL = "";

    /// <summary>The MD5 that the file must have; empty when it is not known.</summary>
    public string Md5 = "";

    /// <summary>The folder for the file, or its whole path, which then ends with the name.</summary>
    public string SavePath = "";

    /// <summary>Empty for the name that it has in the URL.</summary>
    public string Name = "";

    /// <summary>The part of the file to fetch: from here on,</summary>
    public long StartOffset;

    /// <summary>up to this byte; -1 for the end of the file.</summary>
    public long EndOffset = -1;

    /// <summary>How often a host is tried.</summary>
    public int RetryCount = 3;
    public int BackupHostRetryCount = 3;

    /// <summary>Other hosts that have the same file.</summary>
    public List<string>? BackupHosts;

    /// <summary>For phones, like the settings of notifications. They are kept and have no effect.</summary>
    public bool OnlyWifi;

    /// <summary>In bytes a second; 0 for no limit.</summary>
    public long ThrottleNetSpeed;
    public int ThrottleSmoothness;
    public bool ThrottleOnlyForeground;

    /// <summary>The length that the file must have; 0 when it is not known.</summary>
    public long ExpectFileLength;

    /// <summary>Fetch the file also when the right one is there.</summary>
    public bool OverWrite;
    public string DownloadSetting = "";
    public bool ShowNotification;
    public string NotificationName = "";
}
