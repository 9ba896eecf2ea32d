namespace Kaldor;

/// <summary>All files of a package by their numbers, and by their paths.</summary>
sealed class PackageResources
{
    readonly Resource?[] byIndex;
    readonly Dictionary<string, Resource> byPath;

    /// <param name="list">It lies at the address, and its files beside it.</param>
    /// <param name="hosts">Other hosts that have the same.</param>
    /// <param name="present">The files that are known now. Batches may be fetching them, so those that are the same are taken over.</param>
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
            throw PackageList.Unusable(KaldorKvexErrorCode.kKvexHeaderError, "No disk holds files of these sizes.");
        byPath = new(All.Length);
        foreach (Resource resource in All)
            if (!byPath.TryAdd(resource.SavePath, resource))
                throw PackageList.Unusable(KaldorKvexErrorCode.kFileCountError, $"It has \"{resource.Path}\" twice.");
    }

    /// <summary>Those of the latest list, in its order.</summary>
    public Resource[] All { get; }

    /// <summary>The same with those that the latest list has no more.</summary>
    public IEnumerable<Resource> Known => byPath.Values;

    /// <summary>Also a file that the latest list has no more.</summary>
    public Resource? At(int index) => index >= 0 && index < byIndex.Length ? byIndex[index] : null;

    public Resource? At(string path) =>
        byPath.TryGetValue(path, out var found) || byPath.TryGetValue(path.Replace('\\', '/').Trim('/'), out found)
            ? found
            : null;

    /// <summary>Notes what came with the application.</summary>
    public void MarkShipped(PackageList shipped)
    {
        foreach (PackageFile file in shipped.files)
            if (At(file.path) is { } resource && resource.Md5.Equals(file.md5, StringComparison.OrdinalIgnoreCase))
                resource.IsShipped = true;
    }

    /// <summary>Compares with the list before, whose files that are gone can still be asked about.</summary>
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
