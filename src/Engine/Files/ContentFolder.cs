namespace Engine;

/// <summary>
/// Reads the files in the content folder next to the executable. In the client it contains packed content; for tests and tools it
/// contains the original shaders, scenes and texts. Names are relative paths with "/" as the separator and cannot lead out of the
/// folder. All members can be used on any thread.
/// </summary>
public static class ContentFolder
{
    /// <summary>Gets the full path of the content folder, without a trailing slash.</summary>
    public static string Root { get; } = Path.Combine(AppContext.BaseDirectory, "content");

    public static byte[] ReadBytes(string name) => File.ReadAllBytes(GetPath(name));

    /// <summary>
    /// Returns the names of the files in a folder and its subfolders that match the pattern, in ordinal order. "" stands for
    /// the whole content folder. Returns an empty array if the folder does not exist.
    /// </summary>
    public static string[] List(string folder, string pattern = "*")
    {
        string path = folder == "" ? Root : GetPath(folder);
        if (!Directory.Exists(path))
            return [];
        string[] names = Directory.GetFiles(path, pattern, SearchOption.AllDirectories);
        for (int i = 0; i < names.Length; i++)
            names[i] = Path.GetRelativePath(Root, names[i]);
        Array.Sort(names, StringComparer.Ordinal);
        return names;
    }

    /// <summary>Returns the full path of a file. The file does not need to exist.</summary>
    public static string GetPath(string name)
    {
        string path = Path.GetFullPath(name, Root);
        return path.StartsWith(Root + "/", StringComparison.Ordinal)
            ? path
            : throw new ArgumentException($"\"{name}\" is outside the content folder.", nameof(name));
    }
}
