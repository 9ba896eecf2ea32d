using System.Text.Json.Nodes;
using Ambrix.AssetBundles;
using Engine;
using UNBridgeLib;

namespace Sdk.Desktop;

/// <summary>
/// The files that games report and nobody fetches: copies in a folder beside the reports. Only the latest are kept, since games report
/// without being asked, for years. Beside each lies what was said of it.
/// </summary>
static class LatestFiles
{
    internal const int Most = 50;

    const string About = ".about.json";

    /// <param name="extra">What else there is to say of it, as JSON.</param>
    public static void Keep(string path, string type, string scene, string extra)
    {
        path = Path.GetFullPath(path);
        DirectoryInfo latest = Directory.CreateDirectory(Path.Combine(Application.persistentDataPath, "Reports", "Latest"));
        string copy = PlaceFor(path, latest.FullName);
        var about = new JsonObject
        {
            ["path"] = path,
            ["type"] = type,
            ["scene"] = scene,
            ["params"] = extra == "" ? null : JsonNode.Parse(extra),
        };
        WholeFile.Write(copy + About, Json.Write(about));
        WholeFile.Copy(path, copy);
        var files = latest.GetFiles().Where(file => !file.Name.EndsWith(About, StringComparison.Ordinal));
        foreach (FileInfo old in files.OrderByDescending(file => file.CreationTimeUtc).Skip(Most))
        {
            old.Delete();
            File.Delete(old.FullName + About);
        }
    }

    /// <summary>A file takes the place of its own former copy, but not that of another one with its name.</summary>
    static string PlaceFor(string path, string folder)
    {
        string place = Path.Combine(folder, Path.GetFileName(path));
        for (int next = 2; File.Exists(place) && !IsCopyOf(path, place); next++)
            place = Path.Combine(folder, $"{Path.GetFileNameWithoutExtension(path)} {next}{Path.GetExtension(path)}");
        return place;
    }

    static bool IsCopyOf(string path, string place) =>
        File.Exists(place + About)
        && JsonNode.Parse(File.ReadAllText(place + About)) is JsonObject about
        && DataUtils.GetString(about, "path") == path;
}
