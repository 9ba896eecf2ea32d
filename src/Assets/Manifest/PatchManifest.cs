using Engine;
using ScriptHost;

namespace Ambrix.AssetBundles;

/// <summary>
/// Everything that belongs to one version of the resources: the bundles, which of them holds an asset, which others that
/// asset needs, and the files beside the bundles. It is stored as JSON; the tables by name are made when it is read.
/// </summary>
[ScriptApi]
public sealed class PatchManifest
{
    public int ResourceVersion;

    /// <summary>The tags of what comes with the application, with ";" between them.</summary>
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

    /// <summary>The paths of the assets of each group.</summary>
    public readonly Dictionary<string, HashSet<string>> groupMapping = [];

    readonly Dictionary<string, string[]> neededBundles = [];
    readonly HashSet<string> unknown = [];
    ILookup<string, PatchAsset>? assetsByBundle;
    Dictionary<string, PatchAsset>? assetsWithoutEnding;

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

    /// <summary>The parts of a text that are not empty.</summary>
    public List<string> StringToStringList(string? text, char separator)
    {
        if (HotFix.Replaces(822, out List<string> result, this, text, separator))
            return result;
        return [.. (text ?? "").Split(separator, StringSplitOptions.RemoveEmptyEntries)];
    }

    /// <summary>Who goes on asking for the same is told once what he may have meant.</summary>
    string Hint(string missing) =>
        unknown.Add(missing) ? Spelling.Hint(Path.GetFileName(missing), Assets.Keys.Select(path => Path.GetFileName(path))) : "";

    /// <summary>The bundles that an asset needs beside its own.</summary>
    public string[] GetAllDependencies(string assetPath)
    {
        if (HotFix.Replaces(823, out string[] result, this, assetPath))
            return result;
        if (Find(assetPath) is not { } asset)
        {
            Debug.LogError("Not found asset path in patch manifest : " + assetPath + Hint(assetPath));
            return [];
        }
        var names = new List<string>(asset.DependIDs.Length);
        foreach (int id in asset.DependIDs)
        {
            if (IsBundle(id))
                names.Add(BundleList[id].BundleName);
            else
                Debug.LogWarning(InvalidId(id, assetPath));
        }
        return [.. names];
    }

    /// <summary>
    /// All bundles that the assets of one refer to, and those that these need in turn. A bundle is of use only together with
    /// them: it makes each asset once for everybody, so one that was made while a bundle was missing would lack something for
    /// all who ask for it later.
    /// </summary>
    internal string[] BundlesNeededBy(string bundleName)
    {
        if (neededBundles.TryGetValue(bundleName, out string[]? known))
            return known;
        assetsByBundle ??= Assets
            .Values.Where(asset => IsBundle(asset.BundleID))
            .ToLookup(asset => BundleList[asset.BundleID].BundleName);
        var needed = new HashSet<string> { bundleName };
        var open = new Stack<string>(needed);
        while (open.TryPop(out string? next))
        {
            foreach (int id in assetsByBundle[next].SelectMany(asset => asset.DependIDs).Distinct())
            {
                if (IsBundle(id) && needed.Add(BundleList[id].BundleName))
                    open.Push(BundleList[id].BundleName);
            }
        }
        needed.Remove(bundleName);
        return neededBundles[bundleName] = [.. needed];
    }

    /// <summary>The bundle that holds an asset; the empty text for an unknown one.</summary>
    public string GetAssetBundleName(string assetPath)
    {
        if (HotFix.Replaces(824, out string result, this, assetPath))
            return result;
        if (Find(assetPath) is not { } asset)
            return "";
        return IsBundle(asset.BundleID)
            ? BundleList[asset.BundleID].BundleName
            : throw new InvalidDataException(InvalidId(asset.BundleID, assetPath));
    }

    /// <summary>Whether a file with this hash belongs to the version. Any thread may ask.</summary>
    [NoVAzaviz]
    public bool Names(string hash) =>
        BundleList.Exists(bundle => bundle.Hash == hash)
        || RawAssetList.Exists(asset => asset.Hash == hash)
        || ScriptList.Exists(script => script.Hash == hash);

    /// <summary>The size of the file that is stored under a hash; 0 when that is not known.</summary>
    internal long SizeOf(string hash) =>
        BundleList.Find(bundle => bundle.Hash == hash)?.SizeBytes
        ?? RawAssetList.Find(asset => asset.Hash == hash)?.SizeBytes
        ?? ScriptList.Find(script => script.Hash == hash)?.SizeBytes
        ?? 0;

    public static void Serialize(string savePath, PatchManifest manifest)
    {
        if (HotFix.Replaces(825, savePath, manifest))
            return;
        WholeFile.Write(savePath, JsonUtility.ToJson(manifest));
    }

    /// <summary>True when the bundle need not be downloaded.</summary>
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

    /// <summary>The bundles that a group still lacks, some perhaps more than once; null for an unknown group.</summary>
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

    /// <summary>Reads a manifest and makes its tables. One that names an asset or a script twice is refused.</summary>
    public static PatchManifest Deserialize(string jsonData)
    {
        if (HotFix.Replaces(828, out PatchManifest result, jsonData))
            return result;
        PatchManifest manifest = JsonUtility.FromJson<PatchManifest>(jsonData);
        manifest.MakeTables();
        return manifest;
    }

    /// <summary>True when the asset belongs to the group of that number or an earlier one.</summary>
    public bool DebugCheckAssetInPart(string assetPath, int groupId)
    {
        if (HotFix.Replaces(829, out bool result, this, assetPath, groupId))
            return result;
        return AssetList.Any(asset => asset.AssetPath == assetPath && asset.GroupID <= groupId);
    }

    /// <summary>The asset at a path. As everywhere, the end of the file's name may be left out.</summary>
    PatchAsset? Find(string path)
    {
        if (Assets.TryGetValue(path, out var asset))
            return asset;
        if (assetsWithoutEnding is null)
        {
            var table = new Dictionary<string, PatchAsset>(Assets.Count);
            foreach (var (known, other) in Assets)
                table.TryAdd(Path.ChangeExtension(known, null), other);
            // Texts are asked for on other threads too.
            assetsWithoutEnding = table;
        }
        return assetsWithoutEnding.GetValueOrDefault(path);
    }

    void MakeTables()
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

    static string InvalidId(int id, string assetPath) => $"Invalid depend id : {id} Asset path : {assetPath}";
}
