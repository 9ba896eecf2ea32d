using Ambrix.AssetBundles;
using Engine;
using Kaldor;

namespace Packer;

/// <summary>
/// The bundles that are downloaded during the game instead of being installed with the client. Each directory in
/// Assets/Package/packages is a resource package. Its bundles and a list of them are written to a directory next to the
/// client's content, which can be copied to a server without changes. The names of subdirectories become the labels of the
/// bundles in them.
/// </summary>
sealed class ResourcePackages(string contentDirectory)
{
    const string SourceDirectory = "Assets/Package/packages/";

    readonly string outputDirectory = Path.Combine(Path.GetDirectoryName(contentDirectory)!, "packages");
    readonly Dictionary<string, List<(PackageFile File, byte[] Content)>> packages = [];

    /// <summary>Adds a bundle to its package. Returns false if the bundle does not belong to a package.</summary>
    public bool TryAdd(PatchBundle bundle, byte[] content)
    {
        if (!bundle.BundleName.StartsWith(SourceDirectory, StringComparison.Ordinal))
            return false;
        string[] pathParts = bundle.BundleName[SourceDirectory.Length..].Split('/');
        if (!packages.TryGetValue(pathParts[0], out var files))
            packages.Add(pathParts[0], files = []);
        var file = new PackageFile
        {
            path = string.Join('/', pathParts) + ".bundle",
            md5 = bundle.Hash,
            size = bundle.SizeBytes,
            labels = [.. pathParts.Skip(1)],
            store = bundle.Hash,
        };
        files.Add((file, content));
        return true;
    }

    public void Write()
    {
        foreach (var (name, files) in packages)
            Write(Path.Combine(outputDirectory, name + ".json"), files);
    }

    /// <summary>Writes the bundles of a package and then their list, so that all files in the list exist.</summary>
    void Write(string listPath, List<(PackageFile File, byte[] Content)> files)
    {
        PackageList previous = File.Exists(listPath) ? PackageList.Read(File.ReadAllText(listPath)) : new();
        foreach (var (file, content) in files)
        {
            string path = Path.Combine(outputDirectory, file.path);
            Directory.CreateDirectory(Path.GetDirectoryName(path)!);
            if (!File.Exists(path) || !previous.files.Exists(existing => existing.path == file.path && existing.md5 == file.md5))
                File.WriteAllBytes(path, content);
        }
        PackageList list = CreateList(previous, [.. files.Select(file => file.File)]);
        foreach (
            var obsolete in previous.files.Where(file =>
                file.path != "" && !list.files.Exists(existing => existing.path == file.path)
            )
        )
            File.Delete(Path.Combine(outputDirectory, obsolete.path));
        File.WriteAllText(listPath + ".new", JsonUtility.ToJson(list));
        File.Move(listPath + ".new", listPath, overwrite: true);
    }

    /// <summary>
    /// Returns the new list of a package. Scripts identify files by index, so existing files keep their index and new files are
    /// appended.
    /// </summary>
    static PackageList CreateList(PackageList previous, List<PackageFile> files)
    {
        var list = new PackageList();
        foreach (PackageFile existing in previous.files)
            list.files.Add(files.Find(file => file.path == existing.path) ?? new());
        list.files.AddRange(files.Where(file => !previous.files.Exists(existing => existing.path == file.path)));
        return list;
    }
}
