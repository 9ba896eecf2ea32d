using Ambrix.AssetBundles;
using Engine;

namespace Packer;

/// <summary>
/// Makes bundles of the assets in a content folder, puts them into the store that comes with the application, and writes the
/// manifest that says which asset lies where and what it needs. Only bundles that have changed are written.
/// </summary>
public static class ContentPacker
{
    const string AssetsFolder = "Assets";

    public static void Pack(string contentFolder, string outputFolder)
    {
        string assets = Path.Combine(contentFolder, AssetsFolder);
        string manifestPath = Path.Combine(outputFolder, PatchHelper.ManifestName);
        if (!Directory.Exists(assets) || LastChange(assets) < File.GetLastWriteTimeUtc(manifestPath))
            return;

        ContentFile[] files =
        [
            .. Directory
                .GetFiles(assets, "*", SearchOption.AllDirectories)
                .Select(path => new ContentFile(Path.GetRelativePath(contentFolder, path), File.ReadAllBytes(path)))
                .OrderBy(file => file.Path, StringComparer.Ordinal),
        ];
        var manifest = new PatchManifest { ResourceVersion = 1 };
        var bundles = new Dictionary<string, byte[]>();
        foreach (var bundle in files.GroupBy(file => file.BundleName))
        {
            byte[] bytes = BundleFile.Write([.. bundle.Select(file => (file.Path, file.Content))]);
            var record = new PatchBundle
            {
                BundleName = bundle.Key,
                Hash = HashUtility.BytesMD5(bytes),
                CRC = HashUtility.BytesCRC32(bytes),
                SizeBytes = bytes.Length,
                Version = 1,
                Tags = bundle.First().BundleTags,
            };
            record.SetFlagsValue(isEncrypted: false, isBuildin: true);
            manifest.BundleList.Add(record);
            bundles[record.Hash] = bytes;
        }
        AddAssets(manifest, files);
        Store(bundles, outputFolder);
        PatchManifest.Serialize(manifestPath, manifest);
    }

    static void AddAssets(PatchManifest manifest, ContentFile[] files)
    {
        var references = new References(files);
        var ids = manifest.BundleList.Select((bundle, id) => (bundle.BundleName, id)).ToDictionary();
        foreach (var file in files)
        {
            int own = ids[file.BundleName];
            manifest.AssetList.Add(
                new()
                {
                    AssetPath = file.Path,
                    BundleID = own,
                    DependIDs =
                    [
                        .. references
                            .NeededBy(file)
                            .Select(needed => ids[needed.BundleName])
                            .Distinct()
                            .Where(id => id != own)
                            .Order(),
                    ],
                }
            );
        }
    }

    /// <summary>Leaves in the store exactly these bundles, each under its hash.</summary>
    static void Store(Dictionary<string, byte[]> bundles, string folder)
    {
        string path = Path.Combine(folder, AssetPathHelper.VFS_INFO);
        var data = new FileInfo(Path.Combine(folder, AssetPathHelper.VFS_STORAGE));
        // The space of former bundles is used again only by bundles of the same size.
        if (data.Exists && data.Length > 2 * bundles.Values.Sum(bytes => (long)bytes.Length))
            File.Delete(path);

        Directory.CreateDirectory(folder);
        using var store = new PackedFile(path);
        store.RemoveFilesByManifest([.. bundles.Keys]);
        string source = path + ".bundle";
        foreach (var (hash, bytes) in bundles.Where(bundle => !store.Contains(bundle.Key)))
        {
            File.WriteAllBytes(source, bytes);
            store.AddFile(hash, source);
        }
        File.Delete(source);
    }

    /// <summary>When a file or folder was last changed, or the packer itself.</summary>
    static DateTime LastChange(string folder) =>
        Directory
            .GetFileSystemEntries(folder, "*", SearchOption.AllDirectories)
            .Append(folder)
            .Append(typeof(ContentPacker).Assembly.Location)
            .Max(File.GetLastWriteTimeUtc);
}
