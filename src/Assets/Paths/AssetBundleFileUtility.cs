using Engine;

namespace Ambrix.AssetBundles;

/// <summary>Small text files for scripts to keep things in.</summary>
[ScriptApi]
public static class AssetBundleFileUtility
{
    /// <summary>Makes the text the whole content of a file.</summary>
    public static void CreateFile(string filePath, string content) => WholeFile.Write(filePath, content);

    /// <summary>The text of a file; empty when there is none.</summary>
    public static string ReadFile(string filePath) => File.Exists(filePath) ? File.ReadAllText(filePath) : "";

    public static void CreateFileDirectory(string filePath) => AssetPathHelper.CreateFileDirectory(filePath);

    public static bool CreateDirectory(string directory) => AssetPathHelper.CreateDirectory(directory);

    /// <summary>The length of a file in bytes.</summary>
    public static long GetFileSize(string filePath) => new FileInfo(filePath).Length;

    /// <summary>The text before its last ".", if it has one.</summary>
    public static string? RemoveExtension(string? str) => str?.LastIndexOf('.') is >= 0 and var dot ? str[..dot] : str;
}
