using System.Text.Json.Nodes;
using Ambrix.AssetBundles;
using Engine;
using UNBridgeLib;

namespace Sdk.Desktop;

/// <summary>
/// Keeps copies of files that games report if there is no upload server. Only the latest copies are kept, because games report
/// files automatically over a long time. The details of each report are stored next to the copy.
/// </summary>
static class LatestFiles
{
    internal const int Most = 50;

    const string About = ".about.json";

    /// <param name="extra">Additional information as JSON text, or an empty string.</param>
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

    /// <summary>
    /// Returns the path for a copy. It replaces an earlier copy of the same file, but not the copy of another file with the same
    /// name.
    /// </summary>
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
