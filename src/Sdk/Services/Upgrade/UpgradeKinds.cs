namespace QSDK;

/// <summary>What an address of an upgrade leads to.</summary>
public enum UrlType
{
    H5Link = 1,
    APKLink = 2,
}

/// <summary>The same number, as newer checks mean it.</summary>
public enum UrlTypeV2
{
    ApkLink = 1,
    SchemeLink = 2,
    H5Link = 3,
}

/// <summary>Which versions have to be upgraded.</summary>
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

/// <summary>The steps of an upgrade that the game leads itself.</summary>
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
