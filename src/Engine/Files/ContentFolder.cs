namespace Engine;

/// <summary>
/// The files that lie beside the program: for the client its packed content, for tests and tools shaders, scenes and texts as
/// they are. Names are relative, with "/" between folders, and cannot leave the folder. Reading is possible on every thread.
/// </summary>
public static class ContentFolder
{
    /// <summary>The folder beside the program, without a slash at its end.</summary>
    public static string Root { get; } = Path.Combine(AppContext.BaseDirectory, "content");

    public static byte[] ReadBytes(string name) => File.ReadAllBytes(PathOf(name));

    /// <summary>The names of all files below a folder, "" for all there are, in ordinal order; none when it does not exist.</summary>
    public static string[] List(string folder, string pattern = "*")
    {
        string path = folder == "" ? Root : PathOf(folder);
        if (!Directory.Exists(path))
            return [];
        string[] names = Directory.GetFiles(path, pattern, SearchOption.AllDirectories);
        for (int i = 0; i < names.Length; i++)
            names[i] = Path.GetRelativePath(Root, names[i]);
        Array.Sort(names, StringComparer.Ordinal);
        return names;
    }

    /// <summary>The full path of a file, whether it exists or not.</summary>
    public static string PathOf(string name)
    {
        string path = Path.GetFullPath(name, Root);
        return path.StartsWith(Root + "/", StringComparison.Ordinal)
            ? path
            : throw new ArgumentException($"\"{name}\" lies outside the content folder.", nameof(name));
    }
}
