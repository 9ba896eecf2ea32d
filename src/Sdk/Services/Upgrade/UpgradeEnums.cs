namespace QSDK;

/// <summary>The type of an upgrade address in the result of <see cref="UpgradeService.CheckForceUpgrade"/>.</summary>
public enum UrlType
{
    H5Link = 1,
    APKLink = 2,
}

/// <summary>The type of an upgrade address in the result of <see cref="UpgradeService.CheckForceUpgradeV2"/>.</summary>
public enum UrlTypeV2
{
    ApkLink = 1,
    SchemeLink = 2,
    H5Link = 3,
}

/// <summary>Specifies which installed versions must be upgraded.</summary>
public enum UpgradeType
{
    All,
    BetweenMinVersionAndMaxVersion,
}

public enum NetStatus
{
    NoNetwork = -1,
    Wifi = 1,
    MobileNetwork = 2,
}

public enum UpgradeDownloadStatus
{
    StartDonwload = 1,
    Downloading,
    DownloadSuccess,
    DownloadFailed,
    InsufficientSpace,
    StartPatch,
    Patching,
    PatchSuccess,
    PatchFailed,
    StartHotInstall,
    HotInstalling,
    HotInstallSuccess,
    HotInstallFailed,
    OverwriteSuccess,
    OtherFailed,
}

public enum OwnRuleUpgradeType
{
    OverwriteInstall = 1,
    HotUpdate = 2,
}

public enum OwnRuleEffectiveMode
{
    EffectiveLater = 1,
    EffectiveImmediately = 2,
}

public enum OwnRulePatchType
{
    Hdiff = 2,
    RemoteDiff = 3,
}

/// <summary>The steps of an upgrade that the game controls itself.</summary>
public enum OwnRuleLifeCycle
{
    OnTaskStart = 1,
    OnTaskStop,
    OnPrepareToDownload,
    OnPrepareToSynthesize,
    OnPrepareToHotUpdateInstall,
    OnReadyToOverwriteInstall,
    OnHotUpdateInstalled,
    OnDownloadFinished,
    OnSynthesizeFinished,
}

public enum OwnRuleStatus
{
    OnBegin = 1,
    OnProgress,
    OnEnd,
}
