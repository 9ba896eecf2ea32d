using Engine;

namespace VoskEngine;

/// <summary>
/// Keeps paths that others name within the client's folders, links followed. Nobody gets at the player's accounts this way, nor at the
/// settings, which hold keys and say what is allowed.
/// </summary>
static class ClientFolders
{
    const int MostLinks = 40;

    static readonly string content = Resolve(Application.streamingAssetsPath);
    static readonly string[] kept = ["Account", "settings.json"];

    /// <summary>The interpreter's own library.</summary>
    const string Library = "Ambrix";

    /// <summary>
    /// The library, packages with scripts, compiled shaders, and what the runtime compiles first. Nobody checks the latter
    /// two for more than damage.
    /// </summary>
    static readonly string[] code = [Library, "Sandbox", "shaders", "start.profile", "start.profile.sum"];

    /// <summary>The data folder, links followed.</summary>
    public static string Data { get; } = Resolve(Application.persistentDataPath);

    /// <summary>The full path of a file or folder of the data folder or of the content. One without a folder lies in the data folder.</summary>
    /// <exception cref="UnauthorizedAccessException">It may not be read.</exception>
    public static string Readable(string path)
    {
        var (full, target) = Find(path);
        return IsWithin(target, content) || IsWithin(target, Data) && !IsKept(target) ? full : throw Refuse(path);
    }

    /// <summary>The full path of a file or folder below the data folder, whether it exists or not.</summary>
    /// <param name="withCode">Also where the client takes code from: who changes that runs what he likes at the next start.</param>
    /// <exception cref="UnauthorizedAccessException">It may not be changed.</exception>
    public static string Writable(string path, bool withCode = true)
    {
        var (full, target) = Find(path);
        bool isOpen = target != Data && IsWithin(target, Data) && !IsKept(target) && (withCode || !IsAmong(code, target));
        return isOpen ? full : throw Refuse(path);
    }

    /// <summary>The full path of any file or folder. One without a folder lies in the data folder.</summary>
    public static string FullPath(string path) => Find(path).Full;

    /// <summary>Whether this is the data folder itself.</summary>
    public static bool IsData(string path) => Find(path).Target == Data;

    /// <summary>Whether a path below <see cref="Data"/> is that of accounts or settings.</summary>
    public static bool IsKept(string path) => IsAmong(kept, path);

    /// <summary>Whether this is what the running client works with to its end: the library, from which scripts import, and its logs.</summary>
    public static bool IsInUse(string path) => IsAmong([Library], path) || LogManager.IsOpen(path);

    static bool IsAmong(string[] names, string path) => names.Any(name => IsWithin(path, Path.Combine(Data, name)));

    static (string Full, string Target) Find(string path)
    {
        if (path == "" || path.Contains('\0'))
            throw Refuse("A path that is empty or has a null character");
        string full = Path.TrimEndingDirectorySeparator(Path.GetFullPath(path, Application.persistentDataPath));
        return (full, Resolve(full));
    }

    static bool IsWithin(string path, string folder) => path == folder || path.StartsWith(folder + "/", StringComparison.Ordinal);

    static UnauthorizedAccessException Refuse(string path) => new($"{path} is not open to this.");

    /// <summary>Follows the links on the whole way, also where its end does not exist.</summary>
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
                : throw new UnauthorizedAccessException($"{path} leads in a circle.");
        }
    }
}
