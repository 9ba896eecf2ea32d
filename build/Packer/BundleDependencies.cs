namespace Packer;

/// <summary>Finds the dependencies between bundles. Files refer to assets by path, with or without the extension.</summary>
sealed class BundleDependencies
{
    readonly Dictionary<string, ContentFile> filesByPath = [];
    readonly ILookup<string, ContentFile> filesByBundle;

    public BundleDependencies(IReadOnlyCollection<ContentFile> files)
    {
        filesByBundle = files.ToLookup(file => file.BundleName);
        foreach (ContentFile file in files)
        {
            this.filesByPath[file.Path] = file;
            this.filesByPath.TryAdd(Path.ChangeExtension(file.Path, null), file);
        }
    }

    /// <summary>
    /// Returns all bundles that must be open while the given bundle is open, including indirect dependencies. Assets are loaded
    /// once and shared by all assets that refer to them.
    /// </summary>
    public HashSet<string> GetRequiredBundles(string bundle)
    {
        var required = new HashSet<string> { bundle };
        var pending = new Stack<string>(required);
        while (pending.TryPop(out string? current))
        {
            foreach (string text in filesByBundle[current].SelectMany(file => file.Strings))
            {
                if (filesByPath.TryGetValue(text, out var referencedFile) && required.Add(referencedFile.BundleName))
                    pending.Push(referencedFile.BundleName);
            }
        }
        required.Remove(bundle);
        return required;
    }
}
