namespace Packer;

/// <summary>Which assets refer to which, found by their paths in the files, with or without the ending.</summary>
sealed class References
{
    readonly Dictionary<string, ContentFile> files = [];

    public References(IEnumerable<ContentFile> files)
    {
        foreach (var file in files)
        {
            this.files[file.Path] = file;
            this.files.TryAdd(Path.ChangeExtension(file.Path, null), file);
        }
    }

    /// <summary>All assets that must be at hand when this one is loaded: those that it names, those that they name, and so on.</summary>
    public HashSet<ContentFile> NeededBy(ContentFile file)
    {
        var needed = new HashSet<ContentFile>();
        var open = new Stack<ContentFile>([file]);
        while (open.TryPop(out var next))
        {
            foreach (string text in next.Texts)
            {
                if (files.TryGetValue(text, out var found) && needed.Add(found))
                    open.Push(found);
            }
        }
        return needed;
    }
}
