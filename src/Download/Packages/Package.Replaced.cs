using Ambrix.AssetBundles;
using Engine;
using Logging;

namespace Kaldor;

// Removal of old versions from a store, which keeps each version of a file under a separate name. An old version is removed when
// the new one is complete. This may happen in a later run, so a small file lists the names until then. Packages can share a
// member: it is kept while the manifest or the file list of any package names it.
sealed partial class Package
{
    readonly Lock replacedFilesLock = new();

    /// <summary>Records the files in the store that the previous file list names but the latest list does not.</summary>
    void RecordReplacedFiles(PackageResources? previous, PackageResources latest) =>
        UpdateReplacedFiles(
            (_, replacedFiles) =>
            {
                var latestNames = latest.All.Select(resource => resource.StoreName).Append("").ToHashSet();
                replacedFiles.AddRange(
                    (previous?.All ?? []).Select(resource => new PackageFile
                    {
                        path = resource.SavePath,
                        store = resource.StoreName,
                    })
                );
                return replacedFiles.Where(file => !latestNames.Contains(file.store)).DistinctBy(file => file.store);
            }
        );

    /// <summary>Removes old versions that are no longer needed. Runs in the background.</summary>
    public void DeleteReplacedFiles() =>
        UpdateReplacedFiles(
            (openStore, replacedFiles) =>
            {
                if (replacedFiles.Count == 0 || resources is not { } latest || !openStore.CanWrite)
                    return replacedFiles;
                var listedNames = GetListedStoreNames();
                PatchManifest manifest = PatchManager.Instance._localPatchManifest;
                foreach (PackageFile file in replacedFiles)
                {
                    bool isNewVersionMissing = latest.Find(file.path) is { IsRemoved: false } newVersion && !HasFile(newVersion);
                    if (
                        !isNewVersionMissing
                        && !listedNames.Contains(file.store)
                        && !manifest.ContainsHash(file.store)
                        && IsInStore(file)
                    )
                        openStore.RemoveFile(file.store);
                }
                return replacedFiles.Where(IsInStore);

                bool IsInStore(PackageFile file) => openStore.TryGetFileOffset(file.store, out _);
            }
        );

    void UpdateReplacedFiles(Func<CppVirtualFileSystem, List<PackageFile>, IEnumerable<PackageFile>> update)
    {
        if (store is not { } openStore)
            return;
        string path = $"{directory}.{Path.GetFileName(openStore.GetStorePath())}.replaced";
        lock (replacedFilesLock)
        {
            try
            {
                PackageFile[] remaining = [.. update(openStore, File.Exists(path) ? ReadListEntries(path) : [])];
                if (remaining.Length > 0)
                    AtomicFile.Write(path, JsonUtility.ToJson(new PackageList { files = [.. remaining] }));
                else if (File.Exists(path))
                    File.Delete(path);
            }
            catch (Exception e) when (e is IOException or UnauthorizedAccessException or InvalidOperationException)
            {
                Debug.LogWarning($"Cannot remove old versions from {openStore.GetStorePath()}: {Printable.Escape(e.Message)}");
            }
        }
    }

    /// <summary>
    /// Returns the names of all store files in the latest lists of the installed packages, including packages that are not used
    /// in this run.
    /// </summary>
    static HashSet<string> GetListedStoreNames()
    {
        var names = allPackages
            .SelectMany(package => package.resources?.All ?? [])
            .Select(resource => resource.StoreName)
            .ToHashSet();
        if (!Directory.Exists(defaultDirectory))
            return names;
        // A package can contain files that are named like file lists. The package's own list has a shorter path, so it is read
        // first.
        var packagedFiles = new HashSet<string>();
        foreach (
            string path in Directory
                .EnumerateFiles(defaultDirectory, "*" + ListExtension, SearchOption.AllDirectories)
                .OrderBy(path => path.Length)
        )
        {
            if (packagedFiles.Contains(path))
                continue;
            foreach (PackageFile file in ReadListEntries(path))
            {
                names.Add(file.store);
                if (file.path.EndsWith(ListExtension, StringComparison.Ordinal) && SafePath.Normalize(file.path) is { } savePath)
                    packagedFiles.Add(Path.Combine(path[..^ListExtension.Length], savePath));
            }
        }
        return names;
    }

    /// <summary>Returns the entries of a file list. Returns an empty list if the file cannot be read.</summary>
    static List<PackageFile> ReadListEntries(string path)
    {
        try
        {
            return CompletedFile.ReadList(path).files;
        }
        catch (DownloadException)
        {
            return [];
        }
    }
}
