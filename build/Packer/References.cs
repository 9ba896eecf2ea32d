namespace Packer;

/// <summary>Which bundles need which, by the paths of assets that stand in their files, with or without the ending.</summary>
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
    /// All bundles that must be open while one is: those that its assets name, those that these name, and so on. Its assets
    /// share them, because each is loaded once and then serves everybody.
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
