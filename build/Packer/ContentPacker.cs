using Ambrix.AssetBundles;
using Engine;
using Packer.Sound;

namespace Packer;

/// <summary>
/// Packs content directories. If several directories contain a file with the same path, the first directory has priority. The
/// assets that the client needs before scripts can open a store are packed into a separate bundle. All other assets are packed
/// into bundles in the store of the client, or in packages that are downloaded later. The manifest specifies the bundle of each
/// asset and the bundles that it requires. In the store and the packages, only bundles that have changed are written.
/// </summary>
public static class ContentPacker
{
    /// <summary>
    /// The name of the bundle that the client opens itself, as returned by <see cref="AssetSystem.GetLocation"/>.
    /// </summary>
    const string BuiltInBundle = "builtin.ab";

    /// <summary>The result code of the exception for a file that another process has locked.</summary>
    const int LockedError = 11;

    public static void Pack(string outputDirectory, params string[] contentDirectories)
    {
        Directory.CreateDirectory(outputDirectory);
        using FileStream packingLock = WaitForLock(Path.Combine(outputDirectory, "packing.lock"));
        DateTime start = DateTime.UtcNow;
        string builtIn = Path.Combine(outputDirectory, BuiltInBundle);
        string manifest = Path.Combine(outputDirectory, PatchHelper.ManifestName);
        string store = Path.Combine(outputDirectory, AssetPathHelper.VFS_STORAGE);
        if (File.Exists(builtIn) && File.Exists(store) && GetLastChange(contentDirectories) < File.GetLastWriteTimeUtc(manifest))
            return;

        ContentFile[] contentFiles = contentDirectories.SelectMany(ReadDirectory).DistinctBy(file => file.Path).ToArray();
        var files = SoundBankBuilder
            .BuildBanks(contentFiles)
            .Concat(AtlasPacker.CreateAtlases(contentFiles))
            .OrderBy(file => file.Path, StringComparer.Ordinal)
            .ToLookup(file => file.IsBuiltIn);
        TerrainFiles.Copy(contentDirectories, outputDirectory);
        WriteBuiltIn(builtIn, files[true]);
        PatchManifest.Serialize(manifest, PackStore([.. files[false]], outputDirectory));
        // Files that are edited during packing must count as changed.
        File.SetLastWriteTimeUtc(manifest, start);
    }

    /// <summary>Waits until no other packer is running: each client that is started runs a packer.</summary>
    static FileStream WaitForLock(string path)
    {
        while (true)
        {
            try
            {
                return new(path, FileMode.OpenOrCreate, FileAccess.Write, FileShare.None);
            }
            catch (IOException e) when (e.HResult == LockedError)
            {
                Thread.Sleep(10);
            }
        }
    }

    /// <summary>Replaces the file atomically. Running clients continue to read the old file.</summary>
    static void WriteBuiltIn(string path, IEnumerable<ContentFile> files)
    {
        File.WriteAllBytes(path + ".new", BundleFile.Write([.. files.Select(file => (file.Path, file.Content))]));
        File.Move(path + ".new", path, overwrite: true);
    }

    static PatchManifest PackStore(ContentFile[] files, string outputDirectory)
    {
        var manifest = new PatchManifest { ResourceVersion = 1 };
        var bundles = new Dictionary<string, byte[]>();
        var packages = new ResourcePackages(outputDirectory);
        foreach (var bundle in files.GroupBy(file => file.BundleName))
        {
            byte[] bytes = BundleFile.Write([.. bundle.Select(file => (file.Path, file.Content))]);
            var patchBundle = new PatchBundle
            {
                BundleName = bundle.Key,
                Hash = HashUtility.BytesMD5(bytes),
                CRC = HashUtility.BytesCRC32(bytes),
                SizeBytes = bytes.Length,
                Version = 1,
                Tags = bundle.First().BundleTags,
            };
            bool isDownloaded = packages.TryAdd(patchBundle, bytes);
            patchBundle.SetFlagsValue(isEncrypted: false, isBuildin: !isDownloaded);
            manifest.BundleList.Add(patchBundle);
            if (!isDownloaded)
                bundles[patchBundle.Hash] = bytes;
        }
        packages.Write();
        AddAssets(manifest, files);
        UpdateStore(bundles, outputDirectory);
        return manifest;
    }

    static void AddAssets(PatchManifest manifest, ContentFile[] files)
    {
        var references = new BundleDependencies(files);
        var ids = manifest.BundleList.Select((bundle, id) => (bundle.BundleName, id)).ToDictionary();
        var dependencies = ids.Keys.ToDictionary(
            name => name,
            name => references.GetRequiredBundles(name).Select(dependency => ids[dependency]).Order().ToArray()
        );
        foreach (ContentFile file in files)
        {
            manifest.AssetList.Add(
                new()
                {
                    AssetPath = file.Path,
                    BundleID = ids[file.BundleName],
                    DependIDs = dependencies[file.BundleName],
                }
            );
        }
    }

    /// <summary>Makes the store contain exactly the given bundles, each named after its hash.</summary>
    static void UpdateStore(Dictionary<string, byte[]> bundles, string directory)
    {
        string path = Path.Combine(directory, AssetPathHelper.VFS_INFO);
        var data = new FileInfo(Path.Combine(directory, AssetPathHelper.VFS_STORAGE));
        // Only bundles of the same size can reuse the space of removed bundles, so recreate a store that has grown too large.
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

    /// <summary>
    /// Reads the files of a directory except terrain tiles, READMEs and hidden files. Hidden files belong to desktops and to
    /// editors, which may delete them at any time.
    /// </summary>
    static IEnumerable<ContentFile> ReadDirectory(string directory) =>
        Directory
            .GetFiles(directory, "*", SearchOption.AllDirectories)
            .Where(path =>
                !Path.GetFileName(path).StartsWith('.')
                && !path.EndsWith(".md", StringComparison.Ordinal)
                && !TerrainFiles.IsTerrainFile(path)
            )
            .Select(path => new ContentFile(Path.GetRelativePath(directory, path), File.ReadAllBytes(path)));

    /// <summary>Returns the time of the last change of the files, the directories and the packer itself.</summary>
    static DateTime GetLastChange(string[] directories) =>
        directories
            .SelectMany(directory => Directory.GetFileSystemEntries(directory, "*", SearchOption.AllDirectories))
            .Concat(directories)
            .Append(typeof(ContentPacker).Assembly.Location)
            .Max(File.GetLastWriteTimeUtc);
}
