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
    internal const int MaxFiles = 50;

    const string DetailsExtension = ".about.json";

    /// <param name="extra">Additional information as JSON text, or an empty string.</param>
    public static void AddCopy(string path, string type, string scene, string extra)
    {
        path = Path.GetFullPath(path);
        DirectoryInfo directory = Directory.CreateDirectory(Path.Combine(Application.persistentDataPath, "Reports", "Latest"));
        string copyPath = GetCopyPath(path, directory.FullName);
        var details = new JsonObject
        {
            ["path"] = path,
            ["type"] = type,
            ["scene"] = scene,
            ["params"] = extra == "" ? null : JsonNode.Parse(extra),
        };
        AtomicFile.Write(copyPath + DetailsExtension, Json.Serialize(details));
        AtomicFile.Copy(path, copyPath);
        var files = directory.GetFiles().Where(file => !file.Name.EndsWith(DetailsExtension, StringComparison.Ordinal));
        foreach (FileInfo oldFile in files.OrderByDescending(file => file.CreationTimeUtc).Skip(MaxFiles))
        {
            oldFile.Delete();
            File.Delete(oldFile.FullName + DetailsExtension);
        }
    }

    /// <summary>
    /// Returns the path for a copy. It replaces an earlier copy of the same file, but not the copy of another file with the same
    /// name.
    /// </summary>
    static string GetCopyPath(string path, string directory)
    {
        string copyPath = Path.Combine(directory, Path.GetFileName(path));
        for (int number = 2; File.Exists(copyPath) && !IsCopyOf(path, copyPath); number++)
            copyPath = Path.Combine(directory, $"{Path.GetFileNameWithoutExtension(path)} {number}{Path.GetExtension(path)}");
        return copyPath;
    }

    static bool IsCopyOf(string path, string copyPath) =>
        File.Exists(copyPath + DetailsExtension)
        && JsonNode.Parse(File.ReadAllText(copyPath + DetailsExtension)) is JsonObject details
        && DataUtils.GetString(details, "path") == path;
}
