using Ambrix.AssetBundles;
using Engine;
using Kaldor;

namespace Packer;

/// <summary>
/// The bundles that do not come with the client but are downloaded while one plays: those of the folders below
/// Assets/Package/packages, each of which is a resource package. They are written into a folder beside the client's content, with a
/// list for each package, to be put on a server as they are. The names of the folders below that of a package become the labels
/// of what is in them.
/// </summary>
sealed class ResourcePackages(string contentFolder)
{
    const string Source = "Assets/Package/packages/";

    readonly string folder = Path.Combine(Path.GetDirectoryName(contentFolder)!, "packages");
    readonly Dictionary<string, List<(PackageFile File, byte[] Content)>> packages = [];

    /// <summary>Answers whether the bundle belongs to a package, which then has it.</summary>
    public bool TryAdd(PatchBundle bundle, byte[] content)
    {
        if (!bundle.BundleName.StartsWith(Source, StringComparison.Ordinal))
            return false;
        string[] steps = bundle.BundleName[Source.Length..].Split('/');
        if (!packages.TryGetValue(steps[0], out var files))
            packages.Add(steps[0], files = []);
        var file = new PackageFile
        {
            path = string.Join('/', steps) + ".bundle",
            md5 = bundle.Hash,
            size = bundle.SizeBytes,
            labels = [.. steps.Skip(1)],
            store = bundle.Hash,
        };
        files.Add((file, content));
        return true;
    }

    public void Write()
    {
        foreach (var (name, files) in packages)
            Write(Path.Combine(folder, name + ".json"), files);
    }

    /// <summary>The list comes last: by then everything that it names is there.</summary>
    void Write(string listPath, List<(PackageFile File, byte[] Content)> files)
    {
        PackageList former = File.Exists(listPath) ? PackageList.Read(File.ReadAllText(listPath)) : new();
        foreach (var (file, content) in files)
        {
            string path = Path.Combine(folder, file.path);
            Directory.CreateDirectory(Path.GetDirectoryName(path)!);
            if (!File.Exists(path) || !former.files.Exists(known => known.path == file.path && known.md5 == file.md5))
                File.WriteAllBytes(path, content);
        }
        PackageList list = Renew(former, [.. files.Select(file => file.File)]);
        foreach (var gone in former.files.Where(file => file.path != "" && !list.files.Exists(known => known.path == file.path)))
            File.Delete(Path.Combine(folder, gone.path));
        File.WriteAllText(listPath + ".new", JsonUtility.ToJson(list));
        File.Move(listPath + ".new", listPath, overwrite: true);
    }

    /// <summary>Each file keeps its place, which is its number for the scripts. New ones come behind all others.</summary>
    static PackageList Renew(PackageList former, List<PackageFile> files)
    {
        var list = new PackageList();
        foreach (PackageFile known in former.files)
            list.files.Add(files.Find(file => file.path == known.path) ?? new());
        list.files.AddRange(files.Where(file => !former.files.Exists(known => known.path == file.path)));
        return list;
    }
}
