using System.Text.Json;
using Engine;
using ScriptHost;

namespace Ambrix.AssetBundles;

/// <summary>
/// The list of the downloaded files that are available, and the version of the application to which they belong. It is stored
/// in a file in the sandbox folder.
/// </summary>
[ScriptApi]
public sealed class PatchCache
{
    public string CacheAppVersion = "";
    public List<string> CachedFileHashList = [];

    public void InitAppVersion(string version)
    {
        if (HotFix.Replaces(784, this, version))
            return;
        CacheAppVersion = version;
        SaveCache();
    }

    public void SaveCache()
    {
        if (HotFix.Replaces(785, this))
            return;
        Debug.Log("Save patch cache to disk.");
        AtomicFile.Write(PatchHelper.GetSandboxCacheFilePath(), JsonUtility.ToJson(this));
    }

    /// <summary>
    /// Removes all entries and deletes the cached files. The file of the cache itself is not changed until
    /// <see cref="SaveCache"/> is called.
    /// </summary>
    public void ClearCache()
    {
        if (HotFix.Replaces(786, this))
            return;
        Debug.Log("Clear cache and delete cache folder.");
        CacheAppVersion = "";
        CachedFileHashList.Clear();
        PatchHelper.DeleteSandboxCacheFolder();
    }

    public bool Contains(string hash)
    {
        if (HotFix.Replaces(787, out bool result, this, hash))
            return result;
        return CachedFileHashList.Contains(hash);
    }

    public void CacheDownloadPatchFile(string hash)
    {
        if (HotFix.Replaces(788, this, hash))
            return;
        CacheDownloadPatchFiles([hash]);
    }

    public void CacheDownloadPatchFiles(List<string> hashList)
    {
        if (HotFix.Replaces(789, this, hashList))
            return;
        var knownHashes = CachedFileHashList.ToHashSet();
        var newHashes = hashList.Where(knownHashes.Add).ToList();
        if (newHashes.Count == 0)
            return;
        CachedFileHashList.AddRange(newHashes);
        SaveCache();
    }

    /// <summary>
    /// Reads the cache. Returns an empty cache if its file is missing or damaged. All files are then downloaded again.
    /// </summary>
    public static PatchCache LoadCache()
    {
        if (HotFix.Replaces(790, out PatchCache result))
            return result;
        string path = PatchHelper.GetSandboxCacheFilePath();
        if (!File.Exists(path))
            return new();
        Debug.Log("Load cache from disk.");
        try
        {
            return JsonUtility.FromJson<PatchCache>(File.ReadAllText(path));
        }
        catch (JsonException e)
        {
            Debug.LogError($"The patch cache {path} is damaged and was reset: {e.Message}");
            return new();
        }
    }
}
