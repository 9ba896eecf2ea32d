using Ambrix.AssetBundles;
using Engine;
using Logging;

namespace Kaldor;

// Removal of old versions from a store, which keeps each version of a file under a separate name. An old version is removed when
// the new one is complete. This may happen in a later run, so a small file lists the names until then. Packages can share a
// member: it is kept while the manifest or the file list of any package names it.
sealed partial class Package
{
    readonly Lock removing = new();

    /// <summary>Records the store members of the previous file list that the latest list no longer names.</summary>
    void NoteReplaced(PackageResources? former, PackageResources latest) =>
        ChangeReplaced(
            (_, noted) =>
            {
                var named = latest.All.Select(resource => resource.StoreName).Append("").ToHashSet();
                noted.AddRange(
                    (former?.All ?? []).Select(resource => new PackageFile
                    {
                        path = resource.SavePath,
                        store = resource.StoreName,
                    })
                );
                return noted.Where(file => !named.Contains(file.store)).DistinctBy(file => file.store);
            }
        );

    /// <summary>Removes old versions that are no longer needed. Runs in the background.</summary>
    public void RemoveReplaced() =>
        ChangeReplaced(
            (held, noted) =>
            {
                if (noted.Count == 0 || resources is not { } latest || !held.CanWrite)
                    return noted;
                var named = NamesInLists();
                PatchManifest manifest = PatchManager.Instance._localPatchManifest;
                foreach (PackageFile file in noted)
                {
                    bool isComing = latest.At(file.path) is { IsGone: false } next && !Holds(next);
                    if (!isComing && !named.Contains(file.store) && !manifest.Names(file.store) && Has(file))
                        held.RemoveFile(file.store);
                }
                return noted.Where(Has);

                bool Has(PackageFile file) => held.TryGetFileOffset(file.store, out _);
            }
        );

    void ChangeReplaced(Func<CppVirtualFileSystem, List<PackageFile>, IEnumerable<PackageFile>> change)
    {
        if (store is not { } held)
            return;
        string path = $"{folder}.{Path.GetFileName(held.GetStorePath())}.replaced";
        lock (removing)
        {
            try
            {
                PackageFile[] left = [.. change(held, File.Exists(path) ? ReadFiles(path) : [])];
                if (left.Length > 0)
                    WholeFile.Write(path, JsonUtility.ToJson(new PackageList { files = [.. left] }));
                else if (File.Exists(path))
                    File.Delete(path);
            }
            catch (Exception e) when (e is IOException or UnauthorizedAccessException or InvalidOperationException)
            {
                Debug.LogWarning($"Cannot remove old versions from {held.GetStorePath()}: {Printable.Quote(e.Message)}");
            }
        }
    }

    /// <summary>
    /// Returns the store members that the latest lists of all installed packages name, including packages that are not used in this run.
    /// </summary>
    static HashSet<string> NamesInLists()
    {
        var names = all.SelectMany(package => package.resources?.All ?? []).Select(resource => resource.StoreName).ToHashSet();
        if (!Directory.Exists(sandbox))
            return names;
        // A package can contain files that are named like file lists. The package's own list has a shorter path, so it is read
        // first.
        var contents = new HashSet<string>();
        foreach (
            string path in Directory
                .EnumerateFiles(sandbox, "*" + ListEnding, SearchOption.AllDirectories)
                .OrderBy(path => path.Length)
        )
        {
            if (contents.Contains(path))
                continue;
            foreach (PackageFile file in ReadFiles(path))
            {
                names.Add(file.store);
                if (file.path.EndsWith(ListEnding, StringComparison.Ordinal) && SafePath.Below(file.path) is { } savePath)
                    contents.Add(Path.Combine(path[..^ListEnding.Length], savePath));
            }
        }
        return names;
    }

    /// <summary>Returns the entries of a file list. Returns an empty list if the file cannot be read.</summary>
    static List<PackageFile> ReadFiles(string path)
    {
        try
        {
            return ArrivedFile.ReadList(path).files;
        }
        catch (DownloadFault)
        {
            return [];
        }
    }
}
