namespace Kaldor;

/// <summary>The files of a package, by index and by path.</summary>
sealed class PackageResources
{
    readonly Resource?[] byIndex;
    readonly Dictionary<string, Resource> byPath;

    /// <param name="list">
    /// The file list. If <paramref name="address"/> is null, the list was saved by an earlier run, and its files cannot be
    /// downloaded.
    /// </param>
    /// <param name="hosts">Other hosts with the same files.</param>
    /// <param name="current">The current files. Unchanged files are reused, because batches may be downloading them.</param>
    public PackageResources(PackageList list, Uri? address, IReadOnlyList<string> hosts, PackageResources? current = null)
    {
        Resource ReadResource(PackageFile file, int index)
        {
            var newResource = Resource.Read(index, file, address, hosts);
            return current?.Find(index) is { } existing && existing.IsSameAs(newResource) ? existing : newResource;
        }
        byIndex = [.. list.files.Select((file, index) => file.path == "" ? null : ReadResource(file, index))];
        All = [.. byIndex.OfType<Resource>()];
        if (All.Sum(resource => (decimal)resource.Size) > long.MaxValue)
            throw PackageList.CreateError(KaldorKvexErrorCode.kKvexHeaderError, "The total size of the files is too large.");
        byPath = new(All.Length);
        foreach (Resource resource in All)
            if (!byPath.TryAdd(resource.SavePath, resource))
                throw PackageList.CreateError(KaldorKvexErrorCode.kFileCountError, $"It contains \"{resource.Path}\" twice.");
    }

    /// <summary>Gets the files of the latest file list, in its order.</summary>
    public Resource[] All { get; }

    /// <summary>Gets the files of the latest file list, and the files that were removed from it.</summary>
    public IEnumerable<Resource> AllWithRemoved => byPath.Values;

    /// <summary>Returns a file by its index, or null. This includes files that were removed from the list.</summary>
    public Resource? Find(int index) => index >= 0 && index < byIndex.Length ? byIndex[index] : null;

    public Resource? Find(string path) =>
        byPath.TryGetValue(path, out var resource) || byPath.TryGetValue(path.Replace('\\', '/').Trim('/'), out resource)
            ? resource
            : null;

    /// <summary>Marks the files that were installed with the application.</summary>
    public void MarkShipped(PackageList shipped)
    {
        foreach (PackageFile file in shipped.files)
            if (Find(file.path) is { } resource && resource.Md5.Equals(file.md5, StringComparison.OrdinalIgnoreCase))
                resource.IsShipped = true;
    }

    /// <summary>
    /// Compares the file list with the previous one, and returns the indices of the files that differ. Removed files remain
    /// available through their index and path.
    /// </summary>
    public (List<int> Added, List<int> Deleted, List<int> Modified) CompareWith(PackageResources? previous)
    {
        List<int> added = [],
            deleted = [],
            modified = [];
        foreach (Resource resource in All)
        {
            var previousVersion = previous?.Find(resource.SavePath);
            if (previousVersion is null)
                added.Add(resource.Index);
            else if (previousVersion.Md5 != resource.Md5)
                modified.Add(resource.Index);
        }
        foreach (Resource resource in previous?.All ?? [])
        {
            if (byPath.ContainsKey(resource.SavePath))
                continue;
            Resource removed = resource.AsRemoved();
            deleted.Add(removed.Index);
            byPath.Add(removed.SavePath, removed);
            if (removed.Index < byIndex.Length)
                byIndex[removed.Index] ??= removed;
        }
        return (added, deleted, modified);
    }
}
