/*
 * Copies the SDK's answer to an upgrade query into plain objects that the game can read. The
 * conversion starts at OwnRuleUpgradeInfo.From and goes down through the patch and the complete
 * package to the file that each of them describes. The nested conversions accept a missing part
 * and leave null in its place, so readers must check each nested object before they use it.
 */
using Engine;
using QMSDK;

namespace QSDK;

/// <summary>
/// A new version, with the data that the game needs to control the upgrade itself. The game passes the object back unchanged to
/// start the upgrade.
/// </summary>
[ScriptApi]
public sealed class OwnRuleUpgradeInfo
{
    public bool NeedUpgrade;
    public OwnRulePatchInfo? OwnRulePatchInfo;
    public OwnRuleApkInfo? OwnRuleApkInfo;
    public OwnRuleUpgradeType UpgradeType;
    public OwnRuleEffectiveMode EffectiveMode;
    public string? CustomRule;
    public bool ShowPreDownloadNotifyDialog;
    public bool NeedUploadEntryInfo;

    internal static OwnRuleUpgradeInfo From(QueryUpgradeInfoResult ret)
    {
        // NeedUpgrade lies outside the wrapper, so it is set even when the answer has no details.
        var info = new OwnRuleUpgradeInfo { NeedUpgrade = ret.needUpgrade };
        // Without a wrapper the other fields keep their defaults: null objects, false flags, and 0
        // for UpgradeType and EffectiveMode, which is no named member of either enum.
        if (ret.upgradeInfoWrapper is not { } wrapper)
            return info;
        info.OwnRulePatchInfo = OwnRulePatchInfo.From(wrapper.patchInfoWrapper);
        info.OwnRuleApkInfo = OwnRuleApkInfo.From(wrapper.apkInfoWrapper);
        // Cast by number, so 1 becomes OverwriteInstall and 2 becomes HotUpdate. The cast checks
        // no range, and an unknown number passes through without a name.
        info.UpgradeType = (OwnRuleUpgradeType)wrapper.upgradeType;
        info.EffectiveMode = (OwnRuleEffectiveMode)wrapper.effectiveMode;
        info.CustomRule = wrapper.customRule;
        info.ShowPreDownloadNotifyDialog = wrapper.showPreDownloadNotifyDialog;
        info.NeedUploadEntryInfo = wrapper.needUploadEntryInfo;
        return info;
    }
}

/// <summary>A patch from the installed version to the new one.</summary>
[ScriptApi]
public sealed class OwnRulePatchInfo
{
    public OwnRulePatchType OwnRulePatchType;
    public OwnRuleFileInfo? OwnRuleFileInfo;
    public string? PackageName;
    public int BaseApkVersionCode;
    public string? BaseApkVersionName;
    public string? BaseApkIdentity;
    public int NewApkVersionCode;
    public string? NewApkVersionName;
    public string? NewApkIdentity;

    /// <summary>
    /// A missing patch gives null, while a patch without file data gives an object whose
    /// OwnRuleFileInfo is null. Patch types are numbered from 2: 2 becomes Hdiff and 3 RemoteDiff.
    /// </summary>
    internal static OwnRulePatchInfo? From(PatchInfoWrapper? patch) =>
        patch is null
            ? null
            : new()
            {
                OwnRulePatchType = (OwnRulePatchType)patch.patchType,
                OwnRuleFileInfo = OwnRuleFileInfo.From(patch.fileInfoWrapper),
                PackageName = patch.packageName,
                BaseApkVersionCode = patch.baseApkVersionCode,
                BaseApkVersionName = patch.baseApkVersionName,
                BaseApkIdentity = patch.baseApkIdentity,
                NewApkVersionCode = patch.newApkVersionCode,
                NewApkVersionName = patch.newApkVersionName,
                NewApkIdentity = patch.newApkIdentity,
            };
}

/// <summary>The complete installation package of the new version.</summary>
[ScriptApi]
public sealed class OwnRuleApkInfo
{
    /// <summary>
    /// Field and type share a name. In the initializer below, OwnRuleFileInfo.From still reaches
    /// the static method, but only while the field has exactly this type.
    /// </summary>
    public OwnRuleFileInfo? OwnRuleFileInfo;
    public string? PackageName;
    public int VersionCode;
    public string? VersionName;
    public string? ApkIdentity;

    internal static OwnRuleApkInfo? From(ApkInfoWrapper? package) =>
        package is null
            ? null
            : new()
            {
                OwnRuleFileInfo = OwnRuleFileInfo.From(package.fileInfoWrapper),
                PackageName = package.packageName,
                VersionCode = package.versionCode,
                VersionName = package.versionName,
                ApkIdentity = package.apkIdentity,
            };
}

[ScriptApi]
public sealed class OwnRuleFileInfo
{
    public string? Md5;
    public string? Crc32;
    public string? DownloadUrl;
    /// <summary>
    /// From assigns the reference and does not copy the list itself.
    /// </summary>
    public List<string>? BackupDownloadUrl;
    public long FileLength;

    internal static OwnRuleFileInfo? From(FileInfoWrapper? file) =>
        file is null
            ? null
            : new()
            {
                Md5 = file.md5,
                Crc32 = file.crc32,
                DownloadUrl = file.downloadUrl,
                BackupDownloadUrl = file.backupDownloadUrl,
                FileLength = file.fileLength,
            };
}
