using Engine;

namespace Ambrix.AssetBundles;

/// <summary>Reads and writes small text files for scripts.</summary>
[ScriptApi]
public static class AssetBundleFileUtility
{
    /// <summary>Writes a file with this content, and replaces an existing one.</summary>
    public static void CreateFile(string filePath, string content) => AtomicFile.Write(filePath, content);

    /// <summary>Returns the text of a file, or an empty string if the file does not exist.</summary>
    public static string ReadFile(string filePath) => File.Exists(filePath) ? File.ReadAllText(filePath) : "";

    public static void CreateFileDirectory(string filePath) => AssetPathHelper.CreateFileDirectory(filePath);

    public static bool CreateDirectory(string directory) => AssetPathHelper.CreateDirectory(directory);

    /// <summary>Returns the size of a file in bytes.</summary>
    public static long GetFileSize(string filePath) => new FileInfo(filePath).Length;

    /// <summary>Returns the text before the last ".", or the entire text if there is none.</summary>
    public static string? RemoveExtension(string? str) => str?.LastIndexOf('.') is >= 0 and var dot ? str[..dot] : str;
}
