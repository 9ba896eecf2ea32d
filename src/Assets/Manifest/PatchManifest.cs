using Engine;
using ScriptHost;

namespace Ambrix.AssetBundles;

/// <summary>
/// The contents of a version of the resources: the bundles, the assets in each bundle, the other bundles that each asset needs,
/// and the files outside of bundles. It is stored as JSON. The dictionaries are created when it is read.
/// </summary>
[ScriptApi]
public sealed class PatchManifest
{
    public int ResourceVersion;

    /// <summary>The tags of the bundles that come with the application, separated by ";".</summary>
    public string BuildinTags = "";
    public List<PatchAsset> AssetList = [];
    public List<string> GroupName = [];
    public List<PatchBundle> BundleList = [];
    public List<PatchRawAsset> RawAssetList = [];
    public List<PatchScript> ScriptList = [];

    public readonly Dictionary<string, PatchBundle> Bundles = [];
    public readonly Dictionary<string, PatchAsset> Assets = [];
    public readonly Dictionary<string, PatchScript> Scripts = [];
    public readonly Dictionary<string, PatchRawAsset> RawAssets = [];

    /// <summary>The paths of the assets in each group.</summary>
    public readonly Dictionary<string, HashSet<string>> groupMapping = [];

    readonly Dictionary<string, string[]> dependenciesByBundle = [];
    readonly HashSet<string> reportedPaths = [];
    ILookup<string, PatchAsset>? assetsByBundle;
    Dictionary<string, PatchAsset>? assetsWithoutExtension;

    public PatchBundle[] GetAllBundles()
    {
        if (HotFix.Replaces(815, out PatchBundle[] result, this))
            return result;
        return [.. Bundles.Values];
    }

    public PatchRawAsset[] GetAllRawAsset()
    {
        if (HotFix.Replaces(816, out PatchRawAsset[] result, this))
            return result;
        return [.. RawAssets.Values];
    }

    public PatchAsset[] GetAllAssets()
    {
        if (HotFix.Replaces(817, out PatchAsset[] result, this))
            return result;
        return [.. Assets.Values];
    }

    public PatchScript[] GetAllScript()
    {
        if (HotFix.Replaces(818, out PatchScript[] result, this))
            return result;
        return [.. ScriptList];
    }

    public PatchBundle? FindBundle(string name)
    {
        if (HotFix.Replaces(819, out PatchBundle? result, this, name))
            return result;
        return Bundles.GetValueOrDefault(name);
    }

    public PatchScript? FindScript(string path)
    {
        if (HotFix.Replaces(820, out PatchScript? result, this, path))
            return result;
        return Scripts.GetValueOrDefault(path);
    }

    public string[] GetBuildinTags()
    {
        if (HotFix.Replaces(821, out string[] result, this))
            return result;
        return [.. StringToStringList(BuildinTags, ';')];
    }

    /// <summary>Splits a text and returns the parts that are not empty.</summary>
    public List<string> StringToStringList(string? text, char separator)
    {
        if (HotFix.Replaces(822, out List<string> result, this, text, separator))
            return result;
        return [.. (text ?? "").Split(separator, StringSplitOptions.RemoveEmptyEntries)];
    }

    /// <summary>Returns a suggestion for a misspelled path. Each path gets a suggestion only once.</summary>
    string GetSpellingHint(string missing) =>
        reportedPaths.Add(missing)
            ? Spelling.GetHint(Path.GetFileName(missing), Assets.Keys.Select(path => Path.GetFileName(path)))
            : "";

    /// <summary>Returns the names of the bundles that an asset needs in addition to its own bundle.</summary>
    public string[] GetAllDependencies(string assetPath)
    {
        if (HotFix.Replaces(823, out string[] result, this, assetPath))
            return result;
        if (Find(assetPath) is not { } asset)
        {
            Debug.LogError("Not found asset path in patch manifest : " + assetPath + GetSpellingHint(assetPath));
            return [];
        }
        var names = new List<string>(asset.DependIDs.Length);
        foreach (int id in asset.DependIDs)
        {
            if (IsBundle(id))
                names.Add(BundleList[id].BundleName);
            else
                Debug.LogWarning(GetInvalidIdMessage(id, assetPath));
        }
        return [.. names];
    }

    /// <summary>
    /// Returns the names of all other bundles that the assets in a bundle need, directly or indirectly. A bundle must only be
    /// used together with them: each asset is created once for all callers, so an asset that was created while a bundle was
    /// missing would stay incomplete for later callers.
    /// </summary>
    internal string[] GetBundleDependencies(string bundleName)
    {
        if (dependenciesByBundle.TryGetValue(bundleName, out string[]? cachedDependencies))
            return cachedDependencies;
        assetsByBundle ??= Assets
            .Values.Where(asset => IsBundle(asset.BundleID))
            .ToLookup(asset => BundleList[asset.BundleID].BundleName);
        var dependencies = new HashSet<string> { bundleName };
        var pending = new Stack<string>(dependencies);
        while (pending.TryPop(out string? current))
        {
            foreach (int id in assetsByBundle[current].SelectMany(asset => asset.DependIDs).Distinct())
            {
                if (IsBundle(id) && dependencies.Add(BundleList[id].BundleName))
                    pending.Push(BundleList[id].BundleName);
            }
        }
        dependencies.Remove(bundleName);
        return dependenciesByBundle[bundleName] = [.. dependencies];
    }

    /// <summary>Returns the name of the bundle that contains an asset, or an empty string for an unknown asset.</summary>
    public string GetAssetBundleName(string assetPath)
    {
        if (HotFix.Replaces(824, out string result, this, assetPath))
            return result;
        if (Find(assetPath) is not { } asset)
            return "";
        return IsBundle(asset.BundleID)
            ? BundleList[asset.BundleID].BundleName
            : throw new InvalidDataException(GetInvalidIdMessage(asset.BundleID, assetPath));
    }

    /// <summary>Returns whether the manifest contains a file with this hash. This method can be called on any thread.</summary>
    [NoVAzaviz]
    public bool ContainsHash(string hash) =>
        BundleList.Exists(bundle => bundle.Hash == hash)
        || RawAssetList.Exists(asset => asset.Hash == hash)
        || ScriptList.Exists(script => script.Hash == hash);

    /// <summary>Returns the size in bytes of the file with a hash, or 0 if the manifest does not contain the file.</summary>
    internal long GetSize(string hash) =>
        BundleList.Find(bundle => bundle.Hash == hash)?.SizeBytes
        ?? RawAssetList.Find(asset => asset.Hash == hash)?.SizeBytes
        ?? ScriptList.Find(script => script.Hash == hash)?.SizeBytes
        ?? 0;

    public static void Serialize(string savePath, PatchManifest manifest)
    {
        if (HotFix.Replaces(825, savePath, manifest))
            return;
        AtomicFile.Write(savePath, JsonUtility.ToJson(manifest));
    }

    /// <summary>
    /// Returns whether a bundle is in the store of downloaded content or in the store that comes with the application. Returns
    /// true for an invalid ID.
    /// </summary>
    public bool CheckFileInLocal(int bundleID)
    {
        if (HotFix.Replaces(826, out bool result, this, bundleID))
            return result;
        if (!IsBundle(bundleID))
            return true;
        string hash = BundleList[bundleID].Hash;
        PatchManager patches = PatchManager.Instance;
        return patches._BuildInVFS?.TryGetFileOffset(hash, out _) == true || patches._VFS?.TryGetFileOffset(hash, out _) == true;
    }

    /// <summary>
    /// Returns the names of the bundles that a group needs and that must still be downloaded, possibly with duplicates. Returns
    /// null for an unknown group.
    /// </summary>
    public string[]? CheckLocalGroupFiles(string groupName)
    {
        if (HotFix.Replaces(827, out string[]? result, this, groupName))
            return result;
        if (!groupMapping.TryGetValue(groupName, out var paths))
            return null;
        var missing = new List<string>();
        foreach (string path in paths)
        {
            if (!Assets.TryGetValue(path, out var asset))
                continue;
            foreach (int id in asset.DependIDs.Prepend(asset.BundleID))
            {
                if (!CheckFileInLocal(id))
                    missing.Add(BundleList[id].BundleName);
            }
        }
        return [.. missing];
    }

    /// <summary>
    /// Reads a manifest and creates its dictionaries. Throws an exception if a bundle, an asset or another file occurs twice.
    /// </summary>
    public static PatchManifest Deserialize(string jsonData)
    {
        if (HotFix.Replaces(828, out PatchManifest result, jsonData))
            return result;
        PatchManifest manifest = JsonUtility.FromJson<PatchManifest>(jsonData);
        manifest.BuildDictionaries();
        return manifest;
    }

    /// <summary>Returns whether the asset belongs to the group with this ID, to an earlier group or to no group.</summary>
    public bool DebugCheckAssetInPart(string assetPath, int groupId)
    {
        if (HotFix.Replaces(829, out bool result, this, assetPath, groupId))
            return result;
        return AssetList.Any(asset => asset.AssetPath == assetPath && asset.GroupID <= groupId);
    }

    /// <summary>Returns the asset at a path, whose file extension can be omitted.</summary>
    PatchAsset? Find(string path)
    {
        if (Assets.TryGetValue(path, out var asset))
            return asset;
        if (assetsWithoutExtension is null)
        {
            var table = new Dictionary<string, PatchAsset>(Assets.Count);
            foreach (var (assetPath, candidate) in Assets)
                table.TryAdd(Path.ChangeExtension(assetPath, null), candidate);
            // Assign the dictionary only when it is complete, because texts are loaded on other threads as well.
            assetsWithoutExtension = table;
        }
        return assetsWithoutExtension.GetValueOrDefault(path);
    }

    void BuildDictionaries()
    {
        foreach (PatchBundle bundle in BundleList)
        {
            bundle.ParseFlagsValue();
            Bundles.Add(bundle.BundleName, bundle);
        }
        foreach (PatchRawAsset asset in RawAssetList)
            RawAssets.Add(asset.AssetName, asset);
        foreach (string group in GroupName)
            groupMapping[group] = [];
        foreach (PatchAsset asset in AssetList)
        {
            if (asset.GroupID >= 0 && asset.GroupID < GroupName.Count)
                groupMapping[GroupName[asset.GroupID]].Add(asset.AssetPath);
            if (!Assets.TryAdd(asset.AssetPath, asset))
                throw new InvalidDataException("Asset path have existed : " + asset.AssetPath);
        }
        foreach (PatchScript script in ScriptList)
        {
            if (script.AssetPath != "" && !Scripts.TryAdd(script.AssetPath, script))
                throw new InvalidDataException("Asset path have existed : " + script.AssetPath);
        }
    }

    bool IsBundle(int id) => id >= 0 && id < BundleList.Count;

    static string GetInvalidIdMessage(int id, string assetPath) => $"Invalid depend id : {id} Asset path : {assetPath}";
}
