using Ambrix.AssetBundles;
using Engine;
using Packer.Sound;

namespace Packer;

/// <summary>
/// Packs content folders, which are laid over each other, the first one uppermost. What the client needs before scripts can
/// open a store becomes one bundle of its own. Everything else becomes bundles in the store that comes with the client, or in
/// packages that are downloaded later, beside the manifest that says which asset lies where and what it needs. Only bundles that
/// have changed are written.
/// </summary>
public static class ContentPacker
{
    /// <summary>The bundle that the client opens itself, as <see cref="AssetSystem.GetLocation"/> names it.</summary>
    const string BuiltInBundle = "builtin.ab";

    const int LockedByAnother = 11;

    public static void Pack(string outputFolder, params string[] contentFolders)
    {
        Directory.CreateDirectory(outputFolder);
        using FileStream turn = WaitForTurn(Path.Combine(outputFolder, "packing.lock"));
        DateTime start = DateTime.UtcNow;
        string builtIn = Path.Combine(outputFolder, BuiltInBundle);
        string manifest = Path.Combine(outputFolder, PatchHelper.ManifestName);
        string store = Path.Combine(outputFolder, AssetPathHelper.VFS_STORAGE);
        if (File.Exists(builtIn) && File.Exists(store) && LastChange(contentFolders) < File.GetLastWriteTimeUtc(manifest))
            return;

        ContentFile[] read = contentFolders.SelectMany(ReadFolder).DistinctBy(file => file.Path).ToArray();
        var files = SoundBanks
            .Make(read)
            .Concat(AtlasPacker.Make(read))
            .OrderBy(file => file.Path, StringComparer.Ordinal)
            .ToLookup(file => file.IsBuiltIn);
        LandFiles.Copy(contentFolders, outputFolder);
        WriteBuiltIn(builtIn, files[true]);
        PatchManifest.Serialize(manifest, PackStore([.. files[false]], outputFolder));
        // Whatever is edited while it is packed counts as changed.
        File.SetLastWriteTimeUtc(manifest, start);
    }

    /// <summary>Clients that are started at the same time have one packer each, which take turns.</summary>
    static FileStream WaitForTurn(string path)
    {
        while (true)
        {
            try
            {
                return new(path, FileMode.OpenOrCreate, FileAccess.Write, FileShare.None);
            }
            catch (IOException e) when (e.HResult == LockedByAnother)
            {
                Thread.Sleep(10);
            }
        }
    }

    /// <summary>Replaces the file in one step: a client that runs goes on reading the old one.</summary>
    static void WriteBuiltIn(string path, IEnumerable<ContentFile> files)
    {
        File.WriteAllBytes(path + ".new", BundleFile.Write([.. files.Select(file => (file.Path, file.Content))]));
        File.Move(path + ".new", path, overwrite: true);
    }

    static PatchManifest PackStore(ContentFile[] files, string outputFolder)
    {
        var manifest = new PatchManifest { ResourceVersion = 1 };
        var bundles = new Dictionary<string, byte[]>();
        var packages = new ResourcePackages(outputFolder);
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
            bool isDownloaded = packages.TryAdd(record, bytes);
            record.SetFlagsValue(isEncrypted: false, isBuildin: !isDownloaded);
            manifest.BundleList.Add(record);
            if (!isDownloaded)
                bundles[record.Hash] = bytes;
        }
        packages.Write();
        AddAssets(manifest, files);
        Store(bundles, outputFolder);
        return manifest;
    }

    static void AddAssets(PatchManifest manifest, ContentFile[] files)
    {
        var references = new References(files);
        var ids = manifest.BundleList.Select((bundle, id) => (bundle.BundleName, id)).ToDictionary();
        var needed = ids.Keys.ToDictionary(
            name => name,
            name => references.NeededBy(name).Select(other => ids[other]).Order().ToArray()
        );
        foreach (ContentFile file in files)
        {
            manifest.AssetList.Add(
                new()
                {
                    AssetPath = file.Path,
                    BundleID = ids[file.BundleName],
                    DependIDs = needed[file.BundleName],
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

    /// <summary>Hidden files are those of editors, which may come and go meanwhile, and of desktops.</summary>
    static IEnumerable<ContentFile> ReadFolder(string folder) =>
        Directory
            .GetFiles(folder, "*", SearchOption.AllDirectories)
            .Where(path =>
                !Path.GetFileName(path).StartsWith('.')
                && !path.EndsWith(".md", StringComparison.Ordinal)
                && !LandFiles.IsOne(path)
            )
            .Select(path => new ContentFile(Path.GetRelativePath(folder, path), File.ReadAllBytes(path)));

    /// <summary>When a file or folder was last changed, or the packer itself.</summary>
    static DateTime LastChange(string[] folders) =>
        folders
            .SelectMany(folder => Directory.GetFileSystemEntries(folder, "*", SearchOption.AllDirectories))
            .Concat(folders)
            .Append(typeof(ContentPacker).Assembly.Location)
            .Max(File.GetLastWriteTimeUtc);
}
