/*
 * Turns the SDK's messages about version checks, downloads and self-controlled upgrades into
 * objects for the game's callbacks. UpgradeService calls the From methods once per message, so
 * each object is a snapshot and is not updated later. The conversions copy field by field and cast
 * numbers to enums without a range check, so the enum values must stay equal to the SDK's numbers.
 */
using Engine;
using QMSDK;

namespace QSDK;

/// <summary>The result of a check for a newer version.</summary>
[ScriptApi]
public sealed class UpgradeInfo
{
    public bool NeedUpgrade;
    public string? ChannelId;
    public string? Url;
    public string? BackupUrl;
    /// <summary>
    /// Holds the same SDK number as UrlTypeV2, read by the numbering of CheckForceUpgrade. The
    /// number 1 is H5Link here but ApkLink there, so the method that was called decides which field
    /// to read.
    /// </summary>
    public UrlType UrlType;
    /// <summary>
    /// For answers to CheckForceUpgradeV2. The number 3 is H5Link here and has no name in UrlType.
    /// </summary>
    public UrlTypeV2 UrlTypeV2;
    public string? Text;
    public string? MinVersion;
    public string? MaxVersion;
    public string? TargetVersion;
    public bool IsForceUpgrade;
    /// <summary>
    /// Comes from the SDK's forceUpdateType: 0 is All, and 1 limits the upgrade to the range from
    /// MinVersion to MaxVersion.
    /// </summary>
    public UpgradeType UpgradeType;
    public bool IsPreload;
    /// <summary>
    /// Named values are -1, 1 and 2, so a default of 0 matches none of them.
    /// </summary>
    public NetStatus NetStatus;

    internal static UpgradeInfo From(CheckUpgradeResult ret) =>
        new()
        {
            NeedUpgrade = ret.needUpgrade,
            ChannelId = ret.channelId,
            Url = ret.url,
            BackupUrl = ret.backUrl,
            UrlType = (UrlType)ret.urlType,
            UrlTypeV2 = (UrlTypeV2)ret.urlType,
            Text = ret.text,
            MinVersion = ret.minVersion,
            MaxVersion = ret.maxVersion,
            TargetVersion = ret.targetVersion,
            IsForceUpgrade = ret.isForceUpgrade,
            UpgradeType = (UpgradeType)ret.forceUpdateType,
            IsPreload = ret.isPreload,
            NetStatus = (NetStatus)ret.netStatus,
        };
}

/// <summary>The progress of the download of a new version.</summary>
[ScriptApi]
public sealed class UpgradeDownloadInfo
{
    /// <summary>
    /// Runs from 1 to 15 and covers patching and installation as well as the download: 4 is
    /// DownloadFailed, while 9 is PatchFailed.
    /// </summary>
    public UpgradeDownloadStatus Status;
    /// <summary>
    /// A long, because a package may exceed the 2,147,483,647 bytes that an int can count.
    /// </summary>
    public long CurBytes;
    public long TotalBytes;

    internal static UpgradeDownloadInfo From(DownloadUpdateResult ret) =>
        new()
        {
            Status = (UpgradeDownloadStatus)ret.downloadStatus,
            CurBytes = ret.curBytes,
            TotalBytes = ret.totalBytes,
        };
}

/// <summary>The current step of an upgrade that the game controls itself.</summary>
[ScriptApi]
public sealed class StartUpgradeInfo
{
    /// <summary>
    /// Names the step that this message is about. ContinueExecution takes a value of the same enum.
    /// </summary>
    public OwnRuleLifeCycle LifeCycle;
    public bool IsWifi;
    public long DownloadLengthInBytes;
    public int NewApkVersionCode;
    public string? ApkPath;
    public string? DownloadedFilePath;
    public string? NewApkPath;

    internal static StartUpgradeInfo From(StartUpgradeInfoResult ret) =>
        new()
        {
            LifeCycle = (OwnRuleLifeCycle)ret.lifeCycle,
            IsWifi = ret.isWifi,
            DownloadLengthInBytes = ret.downloadLengthInBytes,
            NewApkVersionCode = ret.newApkVersionCode,
            ApkPath = ret.apkPath,
            DownloadedFilePath = ret.downloadedFilePath,
            NewApkPath = ret.newApkPath,
        };
}

/// <summary>The progress of a step of an upgrade that the game controls itself.</summary>
[ScriptApi]
public sealed class ContinueExecutionInfo
{
    /// <summary>
    /// The number 1 is OnBegin, 2 OnProgress and 3 OnEnd. The end code and message are copied
    /// whatever the status is.
    /// </summary>
    public OwnRuleStatus Status;
    public int EventType;
    public float InitialProgress;
    public float Progress;
    public int EndCode;
    public string? EndMessage;

    internal static ContinueExecutionInfo From(ContinueExecutionResult ret) =>
        new()
        {
            Status = (OwnRuleStatus)ret.status,
            EventType = ret.eventType,
            InitialProgress = ret.initialProgress,
            Progress = ret.progress,
            EndCode = ret.endCode,
            EndMessage = ret.endMessage,
        };
}
