using Engine;

namespace Ambrix.AssetBundles;

/// <summary>The location of a bundle.</summary>
[ScriptApi]
public enum EAssetLocation
{
    /// <summary>The manifest does not contain the bundle.</summary>
    NONE = 0,

    /// <summary>The bundle is in a store of downloaded content.</summary>
    SDCARD = 1,

    /// <summary>The bundle is in the store that comes with the application.</summary>
    BUILTIN = 2,

    /// <summary>The bundle must be downloaded first.</summary>
    WEB = 3,

    /// <summary>The bundle is a separate file in the folder <see cref="PatchManager.ExtraPath"/>.</summary>
    DEBUG = 4,
}

/// <summary>Provides the information about bundles that the asset system needs.</summary>
[ScriptApi]
public interface IBundleServices
{
    bool CheckContentIntegrity(string bundleName);

    /// <summary>Returns the name of the bundle that contains an asset, or an empty string if there is none.</summary>
    string GetAssetBundleName(string assetPath);

    /// <summary>Finds a bundle. Returns its location, its file, and the offset in the file at which it starts.</summary>
    EAssetLocation GetAssetBundleInfo(string bundleName, out ulong offset, out string? path, out bool isDownload);

    string GetEditorBundleName(string assetPath);

    string[] GetAllDependencies(string assetPath);

    /// <summary>
    /// Returns whether a bundle that had to be downloaded is available now. If so, also returns its file and its offset in the
    /// file.
    /// </summary>
    bool CheckWebContent(string bundleName, out ulong offset, out string? path);
}
