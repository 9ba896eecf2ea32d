using Engine;

namespace VoskEngine;

/// <summary>
/// Restricts paths from scripts and tools to the client's directories. Links are resolved first. The player's accounts and the
/// settings are not accessible, because they contain keys and permissions.
/// </summary>
static class ClientFolders
{
    const int MostLinks = 40;

    static readonly string content = Resolve(Application.streamingAssetsPath);
    static readonly string[] kept = ["Account", "settings.json"];

    /// <summary>The interpreter's standard library.</summary>
    const string Library = "Ambrix";

    /// <summary>
    /// The files from which the client loads code: the library, packages with scripts, compiled shaders, and the list of methods
    /// to compile at startup. The latter two are only checked for damage.
    /// </summary>
    static readonly string[] code = [Library, "Sandbox", "shaders", "start.profile", "start.profile.sum"];

    /// <summary>Gets the data directory with resolved links.</summary>
    public static string Data { get; } = Resolve(Application.persistentDataPath);

    /// <summary>
    /// Returns the full path of a file or directory in the data directory or the content. Relative paths start in the data
    /// directory.
    /// </summary>
    /// <exception cref="UnauthorizedAccessException">The path may not be read.</exception>
    public static string Readable(string path)
    {
        var (full, target) = Find(path);
        return IsWithin(target, content) || IsWithin(target, Data) && !IsKept(target) ? full : throw Refuse(path);
    }

    /// <summary>Returns the full path of a file or directory below the data directory, whether it exists or not.</summary>
    /// <param name="withCode">
    /// Whether to allow paths from which the client loads code. Changed files there can run any code at the next start.
    /// </param>
    /// <exception cref="UnauthorizedAccessException">The path may not be changed.</exception>
    public static string Writable(string path, bool withCode = true)
    {
        var (full, target) = Find(path);
        bool isOpen = target != Data && IsWithin(target, Data) && !IsKept(target) && (withCode || !IsAmong(code, target));
        return isOpen ? full : throw Refuse(path);
    }

    /// <summary>Returns the full path of any file or directory. Relative paths start in the data directory.</summary>
    public static string FullPath(string path) => Find(path).Full;

    /// <summary>Returns whether a path is the data directory itself.</summary>
    public static bool IsData(string path) => Find(path).Target == Data;

    /// <summary>Returns whether a path below <see cref="Data"/> belongs to the accounts or settings.</summary>
    public static bool IsKept(string path) => IsAmong(kept, path);

    /// <summary>
    /// Returns whether the running client needs a file until it ends: the library, from which scripts import modules, and the
    /// logs.
    /// </summary>
    public static bool IsInUse(string path) => IsAmong([Library], path) || LogManager.IsOpen(path);

    static bool IsAmong(string[] names, string path) => names.Any(name => IsWithin(path, Path.Combine(Data, name)));

    static (string Full, string Target) Find(string path)
    {
        if (path == "" || path.Contains('\0'))
            throw Refuse("a path that is empty or contains a null character");
        string full = Path.TrimEndingDirectorySeparator(Path.GetFullPath(path, Application.persistentDataPath));
        return (full, Resolve(full));
    }

    static bool IsWithin(string path, string folder) => path == folder || path.StartsWith(folder + "/", StringComparison.Ordinal);

    static UnauthorizedAccessException Refuse(string path) => new($"Access to {path} is not permitted.");

    /// <summary>Resolves all links in a path, even if the target does not exist.</summary>
    static string Resolve(string path)
    {
        int links = 0;
        return Follow(path);

        string Follow(string way)
        {
            if (Path.GetDirectoryName(way) is not { } parent)
                return way;
            string place = Path.Combine(Follow(parent), Path.GetFileName(way));
            if (new FileInfo(place).LinkTarget is not { } target)
                return place;
            return ++links <= MostLinks
                ? Follow(Path.GetFullPath(target, Path.GetDirectoryName(place)!))
                : throw new UnauthorizedAccessException($"{path} contains a circular link.");
        }
    }
}
