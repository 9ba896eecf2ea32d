using Engine;

namespace VoskEngine;

/// <summary>
/// Restricts paths from scripts and tools to the client's directories. Links are resolved first. The player's accounts and the
/// settings are not accessible, because they contain keys and permissions.
/// </summary>
static class ClientDirectories
{
    const int MaxLinks = 40;

    static readonly string contentDirectory = ResolveLinks(Application.streamingAssetsPath);
    static readonly string[] protectedNames = ["Account", "settings.json"];

    /// <summary>The directory of the interpreter's standard library.</summary>
    const string LibraryDirectory = "Ambrix";

    /// <summary>
    /// The files from which the client loads code: the library, packages with scripts, compiled shaders, and the list of methods
    /// to compile at startup. The client checks the shaders and this list only for damage, not for manipulation.
    /// </summary>
    static readonly string[] codePaths = [LibraryDirectory, "Sandbox", "shaders", "start.profile", "start.profile.sum"];

    /// <summary>Gets the data directory with resolved links.</summary>
    public static string DataDirectory { get; } = ResolveLinks(Application.persistentDataPath);

    /// <summary>
    /// Returns the full path of a file or directory in the data directory or the content. Relative paths start in the data
    /// directory.
    /// </summary>
    /// <exception cref="UnauthorizedAccessException">The path may not be read.</exception>
    public static string GetReadablePath(string path)
    {
        var (full, target) = GetPaths(path);
        return IsWithin(target, contentDirectory) || IsWithin(target, DataDirectory) && !IsProtected(target)
            ? full
            : throw CreateAccessError(path);
    }

    /// <summary>Returns the full path of a file or directory below the data directory, whether it exists or not.</summary>
    /// <param name="allowCode">
    /// Whether to allow paths from which the client loads code. Changed files there can run any code at the next start.
    /// </param>
    /// <exception cref="UnauthorizedAccessException">The path may not be changed.</exception>
    public static string GetWritablePath(string path, bool allowCode = true)
    {
        var (full, target) = GetPaths(path);
        bool isAllowed =
            target != DataDirectory
            && IsWithin(target, DataDirectory)
            && !IsProtected(target)
            && (allowCode || !IsWithinAny(codePaths, target));
        return isAllowed ? full : throw CreateAccessError(path);
    }

    /// <summary>Returns the full path of any file or directory. Relative paths start in the data directory.</summary>
    public static string GetFullPath(string path) => GetPaths(path).Full;

    /// <summary>Returns whether a path is the data directory itself.</summary>
    public static bool IsDataDirectory(string path) => GetPaths(path).Target == DataDirectory;

    /// <summary>Returns whether a path below <see cref="DataDirectory"/> belongs to the accounts or settings.</summary>
    public static bool IsProtected(string path) => IsWithinAny(protectedNames, path);

    /// <summary>
    /// Returns whether a path belongs to the files that the running client needs until it ends: the library, from which scripts
    /// import modules, and the logs.
    /// </summary>
    public static bool IsInUse(string path) => IsWithinAny([LibraryDirectory], path) || LogManager.IsOpenLogFile(path);

    static bool IsWithinAny(string[] names, string path) => names.Any(name => IsWithin(path, Path.Combine(DataDirectory, name)));

    static (string Full, string Target) GetPaths(string path)
    {
        if (path == "" || path.Contains('\0'))
            throw CreateAccessError("a path that is empty or contains a null character");
        string full = Path.TrimEndingDirectorySeparator(Path.GetFullPath(path, Application.persistentDataPath));
        return (full, ResolveLinks(full));
    }

    static bool IsWithin(string path, string directory) =>
        path == directory || path.StartsWith(directory + "/", StringComparison.Ordinal);

    static UnauthorizedAccessException CreateAccessError(string path) => new($"Access to {path} is not permitted.");

    /// <summary>Resolves all links in a path, even if the target does not exist.</summary>
    static string ResolveLinks(string path)
    {
        int links = 0;
        return Follow(path);

        string Follow(string currentPath)
        {
            if (Path.GetDirectoryName(currentPath) is not { } parent)
                return currentPath;
            string resolvedPath = Path.Combine(Follow(parent), Path.GetFileName(currentPath));
            if (new FileInfo(resolvedPath).LinkTarget is not { } target)
                return resolvedPath;
            return ++links <= MaxLinks
                ? Follow(Path.GetFullPath(target, Path.GetDirectoryName(resolvedPath)!))
                : throw new UnauthorizedAccessException($"{path} contains a circular link.");
        }
    }
}
