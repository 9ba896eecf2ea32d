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
/// Opens one bundle, which the scripts fetch first if it is nowhere on this machine, and keeps it open. It moves on by one
/// state with each update. Main thread only.
/// </summary>
[ScriptApi]
public sealed class BundleFileLoader(string bundleName)
{
    const int MostSteps = 999;

    AssetBundleCreateRequest? cacheRequest;
    string? askedHash;
    int knownLosses;
    (string?, ulong) openedAt;
    bool isWaitForAsyncComplete;

    /// <summary>How long those wait for a download who cannot go on without the bundle.</summary>
    internal static double MostSecondsOfDownload { get; set; } = 1;

    public string BundleName { get; } = bundleName;

    /// <summary>How many providers need the bundle.</summary>
    public int RefCount { get; private set; }
    public ELoaderStates States { get; private set; }
    public bool IsSceneBundle { get; private set; }
    public bool IsDestroyed { get; private set; }

    /// <summary>The open bundle.</summary>
    public AssetBundle? CacheBundle { get; private set; }

    /// <summary>Where the bundle starts in the file at <see cref="position"/>.</summary>
    public ulong offset { get; private set; }
    public string? position { get; private set; }

    /// <summary>The bundle must be fetched first.</summary>
    public bool is_download { get; private set; }

    /// <summary>The kind of place where the bundle lies, an <see cref="EAssetLocation"/>.</summary>
    public int AssetMeta { get; private set; }

    /// <summary>The scripts are fetching the bundle, which can take any time.</summary>
    internal bool IsDownloading => States is ELoaderStates.Download or ELoaderStates.CheckDownload;

    /// <summary>Whether it has yet to be downloaded.</summary>
    internal bool IsMissing() => !IsDone() && Locate() == EAssetLocation.WEB;

    /// <summary>Tells the versions of the bundle apart.</summary>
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
                EAssetLocation kind = Locate();
                States =
                    kind == EAssetLocation.WEB ? ELoaderStates.Download
                    : kind == EAssetLocation.NONE ? ELoaderStates.Fail
                    : ELoaderStates.CheckFile;
                if (kind == EAssetLocation.NONE)
                    XLog.Info($"BundleInfo No Found {BundleName}");
                break;
            case ELoaderStates.Download:
                askedHash = Hash;
                knownLosses = StoreContent.Losses;
                if (is_download)
                    ScriptCalls.DownloadBundle(BundleName, isWaitForAsyncComplete);
                States = is_download ? ELoaderStates.CheckDownload : ELoaderStates.CheckFile;
                break;
            case ELoaderStates.CheckDownload:
                if (Locate() != EAssetLocation.WEB)
                    States = ELoaderStates.CheckFile;
                // A patch may have brought another version, or the bundle has come and gone again.
                else if (Hash != askedHash || StoreContent.Losses != knownLosses)
                    States = ELoaderStates.Download;
                break;
            case ELoaderStates.CheckFile:
                // Its turn may come long after it was found, and the store may have moved or removed it meanwhile.
                if (!isWaitForAsyncComplete)
                    Locate();
                if (position is null)
                {
                    States = ELoaderStates.None;
                    break;
                }
                openedAt = (position, offset);
                if (isWaitForAsyncComplete)
                    CacheBundle = AssetBundle.LoadFromFile(position!, offset);
                else
                    cacheRequest = AssetBundle.LoadFromFileAsync(position!, offset);
                States = ELoaderStates.LoadFile;
                break;
            case ELoaderStates.LoadFile:
                if (cacheRequest is { isDone: false } && !isWaitForAsyncComplete)
                    break;
                // Whoever waits has the bundle opened to the end here.
                CacheBundle ??= cacheRequest?.assetBundle;
                cacheRequest = null;
                // If its store was cleared or replaced meanwhile, by whatever client, this may be any other bundle.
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

    /// <summary>Closes the bundle and destroys everything that was loaded from it.</summary>
    public void Destroy(bool checkFatal)
    {
        if (HotFix.Replaces(742, this, checkFatal))
            return;
        if (!IsDone())
            throw new InvalidOperationException("Destroy when no done " + BundleName);
        ClearAsset();
        IsDestroyed = true;
    }

    /// <summary>Closes the bundle, also one that is just being opened.</summary>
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

    /// <summary>Opens the bundle before the call returns. One that is missing has a second to arrive.</summary>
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

    /// <summary>Whether the bundle is open or cannot be opened.</summary>
    public bool IsDone()
    {
        if (HotFix.Replaces(746, out bool result, this))
            return result;
        return States is ELoaderStates.Success or ELoaderStates.Fail;
    }

    /// <summary>Whether the bundle is not any more where it was found before it was opened.</summary>
    bool HasMoved()
    {
        Locate();
        return (position, offset) != openedAt;
    }

    EAssetLocation Locate()
    {
        EAssetLocation kind = AssetSystem.Bundles.GetAssetBundleInfo(
            BundleName,
            out ulong foundOffset,
            out string? foundPosition,
            out bool isDownload
        );
        offset = foundOffset;
        position = foundPosition;
        is_download = isDownload;
        AssetMeta = (int)kind;
        return kind;
    }

    void WaitForDownload()
    {
        XLog.Info($"WaitForAsyncComplete download BundleName {BundleName}");
        for (long start = Stopwatch.GetTimestamp(); Stopwatch.GetElapsedTime(start).TotalSeconds < MostSecondsOfDownload; )
        {
            Update();
            if (IsDone())
                return;
            ScriptCalls.DownloaderTick();
            Thread.Sleep(1);
        }
        throw new TimeoutException(
            $"WaitForAsyncComplete download progress failed ! BundleName : {BundleName} States : {States}"
        );
    }

    void WaitForFile()
    {
        // It has arrived since the scripts were asked for it.
        if (IsDownloading)
            States = ELoaderStates.CheckFile;
        for (int step = 0; step < MostSteps; step++)
        {
            Update();
            if (IsDone())
                return;
            // It has gone since it was found.
            if (IsDownloading)
            {
                WaitForDownload();
                return;
            }
        }
        throw new InvalidOperationException($"WaitForAsyncComplete failed ! BundleName : {BundleName} States : {States}");
    }
}
