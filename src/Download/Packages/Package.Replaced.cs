using Ambrix.AssetBundles;
using Engine;

namespace Kaldor;

// A store has each version of a file under a name of its own. What a newer list replaces is removed once the new version is there. That may
// be in a later run, so a small file has the names until then. Others may want the same member: it stays while the manifest names it, or the
// list of any package.
sealed partial class Package
{
    readonly Lock removing = new();

    /// <summary>Notes what the store may have of the former list.</summary>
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

    /// <summary>Removes what is not needed any more. Runs in the background.</summary>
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
                Debug.LogWarning($"Former versions stay in {held.GetStorePath()}: {e.Message}");
            }
        }
    }

    /// <summary>The members that the packages of this machine have by their latest lists, also those that nobody uses in this run.</summary>
    static HashSet<string> NamesInLists()
    {
        var names = all.SelectMany(package => package.resources?.All ?? []).Select(resource => resource.StoreName).ToHashSet();
        if (!Directory.Exists(sandbox))
            return names;
        foreach (string path in Directory.EnumerateFiles(sandbox, "*" + ListEnding, SearchOption.AllDirectories))
            names.UnionWith(ReadFiles(path).Select(file => file.store));
        return names;
    }

    /// <summary>None for a file that is no list.</summary>
    static List<PackageFile> ReadFiles(string path)
    {
        try
        {
            return PackageList.Read(ArrivedFile.ReadText(path)).files;
        }
        catch (DownloadFault)
        {
            return [];
        }
    }
}
