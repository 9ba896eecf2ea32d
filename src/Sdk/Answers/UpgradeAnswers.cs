namespace QMSDK;

public sealed class CheckUpgradeResult : CallbackResult
{
    public bool needUpgrade;
    public string? channelId;
    public string? url;
    public string? backUrl;
    public int urlType;
    public string? text;
    public string? minVersion;
    public string? maxVersion;
    public string? targetVersion;
    public bool isForceUpgrade;
    public int forceUpdateType;
    public bool isPreload;
    public int netStatus;
}

public sealed class DownloadUpdateResult : CallbackResult
{
    public int downloadStatus;
    public long curBytes;
    public long totalBytes;
}

public sealed class QueryUpgradeInfoResult : CallbackResult
{
    public bool needUpgrade;
    public UpgradeInfoWrapper? upgradeInfoWrapper;
}

public sealed class StartUpgradeInfoResult : CallbackResult
{
    public int lifeCycle;
    public bool isWifi;
    public long downloadLengthInBytes;
    public int newApkVersionCode;
    public string? apkPath;
    public string? downloadedFilePath;
    public string? newApkPath;
}

public sealed class ContinueExecutionResult : CallbackResult
{
    public int status;
    public int eventType;
    public float initialProgress;
    public float progress;
    public int endCode;
    public string? endMessage;
}

public sealed class UpgradeInfoWrapper
{
    public PatchInfoWrapper? patchInfoWrapper;
    public ApkInfoWrapper? apkInfoWrapper;
    public int upgradeType;
    public int effectiveMode;
    public string? customRule;
    public bool showPreDownloadNotifyDialog;
    public bool needUploadEntryInfo;
}

public sealed class PatchInfoWrapper
{
    public int patchType;
    public FileInfoWrapper? fileInfoWrapper;
    public string? packageName;
    public int baseApkVersionCode;
    public string? baseApkVersionName;
    public string? baseApkIdentity;
    public int newApkVersionCode;
    public string? newApkVersionName;
    public string? newApkIdentity;
}

public sealed class ApkInfoWrapper
{
    public FileInfoWrapper? fileInfoWrapper;
    public string? packageName;
    public int versionCode;
    public string? versionName;
    public string? apkIdentity;
}

public sealed class FileInfoWrapper
{
    public string? md5;
    public string? crc32;
    public string? downloadUrl;
    public List<string>? backupDownloadUrl;
    public long fileLength;
}
