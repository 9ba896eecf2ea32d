using System.Diagnostics;
using Engine;
using ScriptHost;

namespace Ambrix.AssetBundles;

[ScriptApi]
public enum ELoaderStates
{
    None = 0,
    Wait = 1,
    Download = 2,
    CheckDownload = 3,
    LoadFile = 4,
    CheckFile = 5,
    Success = 6,
    Fail = 7,
}

/// <summary>
/// Opens a bundle and keeps it open. If the bundle is not on this computer, scripts download it first. Each update advances the
/// loader by one state. Main thread only.
/// </summary>
[ScriptApi]
public sealed class BundleFileLoader(string bundleName)
{
    const int MaxSteps = 999;

    AssetBundleCreateRequest? cacheRequest;
    string? requestedHash;
    int lastLossCount;
    (string?, ulong) openedLocation;
    bool isWaitForAsyncComplete;

    /// <summary>Gets or sets how long, in seconds, a synchronous load waits for the download of a bundle.</summary>
    internal static double DownloadTimeout { get; set; } = 1;

    public string BundleName { get; } = bundleName;

    /// <summary>Gets the number of loads and of assets in use that need the bundle.</summary>
    public int RefCount { get; private set; }
    public ELoaderStates States { get; private set; }
    public bool IsSceneBundle { get; private set; }
    public bool IsDestroyed { get; private set; }

    /// <summary>Gets the open bundle, or null.</summary>
    public AssetBundle? CacheBundle { get; private set; }

    /// <summary>Gets the offset of the bundle in the file at <see cref="position"/>.</summary>
    public ulong offset { get; private set; }
    public string? position { get; private set; }

    /// <summary>Gets whether the bundle must be downloaded first.</summary>
    public bool is_download { get; private set; }

    /// <summary>Gets the location of the bundle as a value of <see cref="EAssetLocation"/>.</summary>
    public int AssetMeta { get; private set; }

    /// <summary>Gets whether scripts are downloading the bundle, which can take any time.</summary>
    internal bool IsDownloading => States is ELoaderStates.Download or ELoaderStates.CheckDownload;

    /// <summary>Returns whether the bundle must still be downloaded.</summary>
    internal bool NeedsDownload() => !IsDone() && Locate() == EAssetLocation.WEB;

    /// <summary>Gets the hash of the bundle's current version.</summary>
    string? Hash => PatchManager.Instance._localPatchManifest.FindBundle(BundleName)?.Hash;

    public void SetSceneBundle()
    {
        if (HotFix.Replaces(737, this))
            return;
        IsSceneBundle = true;
    }

    public void Reference()
    {
        if (HotFix.Replaces(738, this))
            return;
        RefCount++;
    }

    public void Release()
    {
        if (HotFix.Replaces(739, this))
            return;
        RefCount--;
    }

    public void ResetRef()
    {
        if (HotFix.Replaces(740, this))
            return;
        RefCount = 0;
    }

    public void Update()
    {
        if (HotFix.Replaces(741, this))
            return;
        switch (States)
        {
            case ELoaderStates.None:
                EAssetLocation location = Locate();
                States =
                    location == EAssetLocation.WEB ? ELoaderStates.Download
                    : location == EAssetLocation.NONE ? ELoaderStates.Fail
                    : ELoaderStates.CheckFile;
                if (location == EAssetLocation.NONE)
                    XLog.Info($"BundleInfo No Found {BundleName}");
                break;
            case ELoaderStates.Download:
                requestedHash = Hash;
                lastLossCount = SharedStore.LossCount;
                if (is_download)
                    ScriptDownloader.DownloadBundle(BundleName, isWaitForAsyncComplete);
                States = is_download ? ELoaderStates.CheckDownload : ELoaderStates.CheckFile;
                break;
            case ELoaderStates.CheckDownload:
                if (Locate() != EAssetLocation.WEB)
                    States = ELoaderStates.CheckFile;
                // A patch may have changed the version, or the bundle may have been added and removed again.
                else if (Hash != requestedHash || SharedStore.LossCount != lastLossCount)
                    States = ELoaderStates.Download;
                break;
            case ELoaderStates.CheckFile:
                // Search the bundle again. It may have been found long ago, and its store may have moved or removed it since.
                if (!isWaitForAsyncComplete)
                    Locate();
                if (position is null)
                {
                    States = ELoaderStates.None;
                    break;
                }
                openedLocation = (position, offset);
                if (isWaitForAsyncComplete)
                    CacheBundle = AssetBundle.LoadFromFile(position!, offset);
                else
                    cacheRequest = AssetBundle.LoadFromFileAsync(position!, offset);
                States = ELoaderStates.LoadFile;
                break;
            case ELoaderStates.LoadFile:
                if (cacheRequest is { isDone: false } && !isWaitForAsyncComplete)
                    break;
                // If a caller is waiting, reading the result completes the request.
                CacheBundle ??= cacheRequest?.assetBundle;
                cacheRequest = null;
                // If the store was cleared or replaced in the meantime, by any client, this may be a different bundle.
                if (HasMoved())
                {
                    Close(destroyAssets: true);
                    States = ELoaderStates.None;
                    break;
                }
                States = CacheBundle is null ? ELoaderStates.Fail : ELoaderStates.Success;
                if (CacheBundle is null)
                    XLog.Error($"no _CacheRequest {BundleName}, position {position} offset {offset}");
                break;
        }
    }

    /// <summary>
    /// Closes the bundle and destroys everything that was loaded from it. Throws an exception if the bundle is still being
    /// opened.
    /// </summary>
    public void Destroy(bool checkFatal)
    {
        if (HotFix.Replaces(742, this, checkFatal))
            return;
        if (!IsDone())
            throw new InvalidOperationException("Destroy when no done " + BundleName);
        ClearAsset();
        IsDestroyed = true;
    }

    /// <summary>Closes the bundle, even if it is still being opened, and destroys everything that was loaded from it.</summary>
    public void ClearAsset()
    {
        if (HotFix.Replaces(743, this))
            return;
        Close(destroyAssets: true);
    }

    internal void Close(bool destroyAssets)
    {
        (CacheBundle ?? cacheRequest?.assetBundle)?.Unload(destroyAssets);
        CacheBundle = null;
        cacheRequest = null;
    }

    public bool CanDestroy()
    {
        if (HotFix.Replaces(744, out bool result, this))
            return result;
        return IsDone() && RefCount < 1;
    }

    /// <summary>
    /// Opens the bundle before the method returns. If the bundle must be downloaded, the method waits for up to a second and then
    /// throws a <see cref="TimeoutException"/>.
    /// </summary>
    public void WaitForAsyncComplete()
    {
        if (HotFix.Replaces(745, this))
            return;
        isWaitForAsyncComplete = true;
        try
        {
            Locate();
            if (is_download)
                WaitForDownload();
            else
                WaitForFile();
        }
        finally
        {
            isWaitForAsyncComplete = false;
        }
    }

    /// <summary>Returns whether the bundle is open or cannot be opened.</summary>
    public bool IsDone()
    {
        if (HotFix.Replaces(746, out bool result, this))
            return result;
        return States is ELoaderStates.Success or ELoaderStates.Fail;
    }

    /// <summary>Returns whether the bundle is no longer at the position at which it was opened.</summary>
    bool HasMoved()
    {
        Locate();
        return (position, offset) != openedLocation;
    }

    EAssetLocation Locate()
    {
        EAssetLocation location = AssetSystem.Bundles.GetAssetBundleInfo(
            BundleName,
            out ulong foundOffset,
            out string? foundPosition,
            out bool isDownload
        );
        offset = foundOffset;
        position = foundPosition;
        is_download = isDownload;
        AssetMeta = (int)location;
        return location;
    }

    void WaitForDownload()
    {
        XLog.Info($"WaitForAsyncComplete download BundleName {BundleName}");
        for (long start = Stopwatch.GetTimestamp(); Stopwatch.GetElapsedTime(start).TotalSeconds < DownloadTimeout; )
        {
            Update();
            if (IsDone())
                return;
            ScriptDownloader.UpdateDownloads();
            Thread.Sleep(1);
        }
        throw new TimeoutException(
            $"WaitForAsyncComplete download progress failed ! BundleName : {BundleName} States : {States}"
        );
    }

    void WaitForFile()
    {
        // The bundle has arrived since the scripts were asked to download it.
        if (IsDownloading)
            States = ELoaderStates.CheckFile;
        for (int step = 0; step < MaxSteps; step++)
        {
            Update();
            if (IsDone())
                return;
            // The bundle was removed after it was found.
            if (IsDownloading)
            {
                WaitForDownload();
                return;
            }
        }
        throw new InvalidOperationException($"WaitForAsyncComplete failed ! BundleName : {BundleName} States : {States}");
    }
}
