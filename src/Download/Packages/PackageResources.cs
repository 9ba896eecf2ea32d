namespace Kaldor;

/// <summary>The files of a package, by index and by path.</summary>
sealed class PackageResources
{
    readonly Resource?[] byIndex;
    readonly Dictionary<string, Resource> byPath;

    /// <param name="list">The file list at the address. The files are next to it.</param>
    /// <param name="hosts">Other hosts with the same files.</param>
    /// <param name="present">The current files. Unchanged files are reused, because batches may be downloading them.</param>
    public PackageResources(PackageList list, Uri? address, IReadOnlyList<string> hosts, PackageResources? present = null)
    {
        Resource Read(PackageFile file, int index)
        {
            var read = Resource.Read(index, file, address, hosts);
            return present?.At(index) is { } known && known.IsSameAs(read) ? known : read;
        }
        byIndex = [.. list.files.Select((file, index) => file.path == "" ? null : Read(file, index))];
        All = [.. byIndex.OfType<Resource>()];
        if (All.Sum(resource => (decimal)resource.Size) > long.MaxValue)
            throw PackageList.Unusable(KaldorKvexErrorCode.kKvexHeaderError, "The total size of the files is too large.");
        byPath = new(All.Length);
        foreach (Resource resource in All)
            if (!byPath.TryAdd(resource.SavePath, resource))
                throw PackageList.Unusable(KaldorKvexErrorCode.kFileCountError, $"It has \"{resource.Path}\" twice.");
    }

    /// <summary>Gets the files of the latest file list, in its order.</summary>
    public Resource[] All { get; }

    /// <summary>Gets the files of the latest file list, and the files that were removed from it.</summary>
    public IEnumerable<Resource> Known => byPath.Values;

    /// <summary>Returns a file by its index, or null. This includes files that were removed from the list.</summary>
    public Resource? At(int index) => index >= 0 && index < byIndex.Length ? byIndex[index] : null;

    public Resource? At(string path) =>
        byPath.TryGetValue(path, out var found) || byPath.TryGetValue(path.Replace('\\', '/').Trim('/'), out found)
            ? found
            : null;

    /// <summary>Marks the files that were installed with the application.</summary>
    public void MarkShipped(PackageList shipped)
    {
        foreach (PackageFile file in shipped.files)
            if (At(file.path) is { } resource && resource.Md5.Equals(file.md5, StringComparison.OrdinalIgnoreCase))
                resource.IsShipped = true;
    }

    /// <summary>
    /// Compares the file list with the previous one. Removed files remain available through their index and path.
    /// </summary>
    public (List<int> Added, List<int> Deleted, List<int> Modified) CompareWith(PackageResources? former)
    {
        List<int> added = [],
            deleted = [],
            modified = [];
        foreach (Resource resource in All)
        {
            var before = former?.At(resource.SavePath);
            if (before is null)
                added.Add(resource.Index);
            else if (before.Md5 != resource.Md5)
                modified.Add(resource.Index);
        }
        foreach (Resource resource in former?.All ?? [])
        {
            if (byPath.ContainsKey(resource.SavePath))
                continue;
            Resource gone = resource.AsGone();
            deleted.Add(gone.Index);
            byPath.Add(gone.SavePath, gone);
            if (gone.Index < byIndex.Length)
                byIndex[gone.Index] ??= gone;
        }
        return (added, deleted, modified);
    }
}
