using Engine;

namespace Ambrix.AssetBundles;

/// <summary>Where a bundle lies.</summary>
[ScriptApi]
public enum EAssetLocation
{
    /// <summary>The manifest does not know it.</summary>
    NONE = 0,

    /// <summary>In a store of downloaded content.</summary>
    SDCARD = 1,

    /// <summary>In the store that came with the application.</summary>
    BUILTIN = 2,

    /// <summary>It must be downloaded first.</summary>
    WEB = 3,

    /// <summary>A file of its own in the extra folder.</summary>
    DEBUG = 4,
}

/// <summary>What the asset system asks about bundles.</summary>
[ScriptApi]
public interface IBundleServices
{
    bool CheckContentIntegrity(string bundleName);

    /// <summary>The bundle that holds an asset; empty when there is none.</summary>
    string GetAssetBundleName(string assetPath);

    /// <summary>Where a bundle lies: the file, and the offset in it at which the bundle starts.</summary>
    EAssetLocation GetAssetBundleInfo(string bundleName, out ulong offset, out string? path, out bool isDownload);

    string GetEditorBundleName(string assetPath);

    string[] GetAllDependencies(string assetPath);

    /// <summary>Whether a bundle that was missing has arrived, and where.</summary>
    bool CheckWebContent(string bundleName, out ulong offset, out string? path);
}
