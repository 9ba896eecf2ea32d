using Engine;
using ScriptHost;

namespace Ambrix.AssetBundles;

/// <summary>
/// Contains the current manifest and the stores with the bundles, and finds bundles in them. Scripts control the patch process:
/// they open the stores and assign them here. Main thread only.
/// </summary>
[ScriptApi]
public sealed class PatchManager : IBundleServices
{
    /// <summary>The store of downloaded content.</summary>
    public IVirtualFileSystem? _VFS;

    /// <summary>The store that comes with the application. Its path is relative to the streaming-assets folder.</summary>
    public IVirtualFileSystem? _BuildInVFS;

    public PatchManifest _localPatchManifest = new();

    /// <summary>Additional stores of downloaded content, which are searched in the order in which they were added.</summary>
    public Dictionary<string, IVirtualFileSystem> _DlcVFS = [];

    /// <summary>A folder with bundles as separate files. They take precedence over all stores.</summary>
    public string? ExtraPath;

    public static PatchManager Instance { get; } = new();

    public void Dispose()
    {
        if (HotFix.Replaces(800, this))
            return;
    }

    public bool SetExtraResourceDir(string? path)
    {
        if (HotFix.Replaces(801, out bool result, this, path))
            return result;
        ExtraPath = path;
        return true;
    }

    /// <summary>Creates the sandbox folder.</summary>
    public void CheckSandboxDirectory()
    {
        if (HotFix.Replaces(802, this))
            return;
        Directory.CreateDirectory(AssetPathHelper.MakePersistentLoadPath(""));
    }

    public bool CheckContentIntegrity(string bundleName)
    {
        if (HotFix.Replaces(803, out bool result, this, bundleName))
            return result;
        return true;
    }

    public string GetAssetBundleName(string assetPath)
    {
        if (HotFix.Replaces(804, out string result, this, assetPath))
            return result;
        return _localPatchManifest.GetAssetBundleName(assetPath);
    }

    public string[] GetAllDependencies(string assetPath)
    {
        if (HotFix.Replaces(805, out string[] result, this, assetPath))
            return result;
        return _localPatchManifest.GetAllDependencies(assetPath);
    }

    public string GetEditorBundleName(string assetPath)
    {
        if (HotFix.Replaces(806, out string result, this, assetPath))
            return result;
        return assetPath;
    }

    /// <summary>Adds a store of downloaded content. Does nothing if there is already a store with this name.</summary>
    public void AddDlcVFS(string vfsName, IVirtualFileSystem vfs)
    {
        if (HotFix.Replaces(875, this, vfsName, vfs))
            return;
        _DlcVFS.TryAdd(vfsName, vfs);
    }

    public bool TryGetDlcFileOffset(string name, out ulong offset, out string path)
    {
        foreach (IVirtualFileSystem store in _DlcVFS.Values)
        {
            if (TryFind(store, name, out offset, out path!))
                return true;
        }
        offset = 0;
        path = "";
        return false;
    }

    public EAssetLocation GetAssetBundleInfo(string bundleName, out ulong offset, out string? path, out bool isDownload)
    {
        // The caller opens the file by its path. Check again whether another client has replaced the file in this frame.
        SharedStore.InvalidateDeletionChecks();
        offset = 0;
        path = null;
        isDownload = false;
        if (_localPatchManifest.FindBundle(bundleName) is not { } bundle)
            return EAssetLocation.NONE;
        if (TryFindExtra(bundle, out path))
            return EAssetLocation.DEBUG;
        if (TryFind(_VFS, bundle.Hash, out offset, out path))
            return EAssetLocation.SDCARD;
        if (TryFind(_BuildInVFS, bundle.Hash, out offset, out path))
        {
            path = $"{Application.streamingAssetsPath}/{path}";
            return EAssetLocation.BUILTIN;
        }
        if (TryGetDlcFileOffset(bundle.Hash, out offset, out path))
            return EAssetLocation.SDCARD;
        path = null;
        isDownload = true;
        return EAssetLocation.WEB;
    }

    public bool CheckWebContent(string bundleName, out ulong offset, out string? path)
    {
        offset = 0;
        path = null;
        return _localPatchManifest.FindBundle(bundleName) is { } bundle
            && (
                TryFindExtra(bundle, out path)
                || TryFind(_VFS, bundle.Hash, out offset, out path)
                || TryGetDlcFileOffset(bundle.Hash, out offset, out path)
            );
    }

    bool TryFindExtra(PatchBundle bundle, out string? path)
    {
        path = string.IsNullOrEmpty(ExtraPath) || !AssetPathHelper.IsFileName(bundle.Hash) ? null : $"{ExtraPath}/{bundle.Hash}";
        if (File.Exists(path))
            return true;
        path = null;
        return false;
    }

    static bool TryFind(IVirtualFileSystem? store, string name, out ulong offset, out string? path)
    {
        long memberOffset = 0;
        bool isFound = store is not null && store.TryGetFileOffset(name, out memberOffset);
        offset = (ulong)memberOffset;
        path = isFound ? store!.GetStorePath() : null;
        return isFound;
    }
}
