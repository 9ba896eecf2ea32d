namespace Packer;

/// <summary>Finds the dependencies between bundles. Files refer to assets by path, with or without the extension.</summary>
sealed class References
{
    readonly Dictionary<string, ContentFile> files = [];
    readonly ILookup<string, ContentFile> bundles;

    public References(IReadOnlyCollection<ContentFile> files)
    {
        bundles = files.ToLookup(file => file.BundleName);
        foreach (ContentFile file in files)
        {
            this.files[file.Path] = file;
            this.files.TryAdd(Path.ChangeExtension(file.Path, null), file);
        }
    }

    /// <summary>
    /// Returns all bundles that must be open while the given bundle is open, including indirect dependencies. Assets are loaded
    /// once and shared by all assets that refer to them.
    /// </summary>
    public HashSet<string> NeededBy(string bundle)
    {
        var needed = new HashSet<string> { bundle };
        var open = new Stack<string>(needed);
        while (open.TryPop(out string? next))
        {
            foreach (string text in bundles[next].SelectMany(file => file.Texts))
            {
                if (files.TryGetValue(text, out var found) && needed.Add(found.BundleName))
                    open.Push(found.BundleName);
            }
        }
        needed.Remove(bundle);
        return needed;
    }
}
