using Engine;
using ScriptHost;

namespace Ambrix.AssetBundles;

/// <summary>Manages the files of the patch process in the sandbox folder.</summary>
[ScriptApi]
public static class PatchHelper
{
    public const string StrCacheFileName = "Cache.bytes";
    public const string ManifestName = "PatchManifest.bytes";
    public const string StrCacheFolderName = "CacheFiles";
    public const string LaunchScript = "Assets/Launch/init.bytes";
    public const string LaunchRoot = "Assets/Launch";
    public const string LaunchAssetBundle = "launch";
    public const string EngineVersionName = "EngineVersion.txt";
    public const string GameVersoninname = "GameVersion.txt";

    /// <summary>The folder for the files of <see cref="MakeSandboxCacheFilePath"/>.</summary>
    const string CachedFilesDirectory = "Cache";

    /// <summary>The maximum number of attempts to delete a folder while other threads still write to it.</summary>
    const int MaxDeleteAttempts = 1000;

    public static string GetPatchURL()
    {
        if (HotFix.Replaces(791, out string result))
            return result;
        throw new NotImplementedException("no implement");
    }

    /// <summary>Deletes the entire sandbox folder. Stores in this folder become empty, for all clients.</summary>
    public static void ClearSandbox()
    {
        if (HotFix.Replaces(792))
            return;
        DeleteDirectory("");
    }

    public static string GetSandboxCacheFilePath()
    {
        if (HotFix.Replaces(793, out string result))
            return result;
        return AssetPathHelper.MakePersistentLoadPath(StrCacheFileName);
    }

    public static bool CheckSandboxCacheFileExist()
    {
        if (HotFix.Replaces(794, out bool result))
            return result;
        return File.Exists(GetSandboxCacheFilePath());
    }

    public static bool CheckSandboxPatchManifestFileExist()
    {
        if (HotFix.Replaces(795, out bool result))
            return result;
        return File.Exists(AssetPathHelper.MakePersistentLoadPath(ManifestName));
    }

    public static void DeleteSandboxPatchManifestFile()
    {
        if (HotFix.Replaces(796))
            return;
        AssetPathHelper.DeleteAssetPath(AssetPathHelper.MakePersistentLoadPath(ManifestName));
    }

    /// <summary>Deletes the cached files.</summary>
    public static void DeleteSandboxCacheFolder()
    {
        if (HotFix.Replaces(797))
            return;
        DeleteDirectory(StrCacheFolderName);
        DeleteDirectory(CachedFilesDirectory);
    }

    /// <summary>
    /// Returns the path of a cached file. The name may come from a downloaded manifest, so it must not contain a folder.
    /// </summary>
    public static string MakeSandboxCacheFilePath(string fileName)
    {
        if (HotFix.Replaces(798, out string result, fileName))
            return result;
        return AssetPathHelper.IsFileName(fileName)
            ? AssetPathHelper.MakePersistentLoadPath($"{CachedFilesDirectory}/{fileName}")
            : throw new ArgumentException($"\"{fileName}\" is not a valid name for a cached file.");
    }

    public static bool CheckSandboxCacheFilePath(string fileName)
    {
        if (HotFix.Replaces(799, out bool result, fileName))
            return result;
        return File.Exists(MakeSandboxCacheFilePath(fileName));
    }

    /// <summary>
    /// Deletes a folder. Tries again if other threads, such as running downloads, have added files in the meantime.
    /// </summary>
    static void DeleteDirectory(string name)
    {
        string path = AssetPathHelper.MakePersistentLoadPath(name);
        for (int remainingAttempts = MaxDeleteAttempts; Directory.Exists(path); remainingAttempts--)
        {
            try
            {
                Directory.Delete(path, recursive: true);
            }
            catch (IOException) when (remainingAttempts > 1)
            {
                Thread.Sleep(1);
            }
        }
    }
}
