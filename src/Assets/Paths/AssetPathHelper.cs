using Engine;
using ScriptHost;

namespace Ambrix.AssetBundles;

/// <summary>Provides the paths of the asset system's files, and simple file operations for scripts.</summary>
[ScriptApi]
public static class AssetPathHelper
{
    public const string VFS_INFO = "hlres";
    public const string VFS_STORAGE = "hlres.npk";

    /// <summary>Returns the path of a file that comes with the application.</summary>
    public static string MakeStreamingLoadPath(string path)
    {
        if (HotFix.Replaces(836, out string result, path))
            return result;
        return CombineInside(Application.streamingAssetsPath, path);
    }

    /// <summary>Returns the path of the data file of the store with the downloaded content.</summary>
    public static string GetPatchVFSPath()
    {
        if (HotFix.Replaces(837, out string result))
            return result;
        return MakePersistentLoadPath(VFS_STORAGE);
    }

    /// <summary>Returns the path of a file in the sandbox folder, which contains all downloaded files.</summary>
    public static string MakePersistentLoadPath(string path)
    {
        if (HotFix.Replaces(838, out string result, path))
            return result;
        return CombineInside(Application.persistentDataPath + "/Sandbox", path);
    }

    public static string MakeDataLoadPath(string path)
    {
        if (HotFix.Replaces(839, out string result, path))
            return result;
        return CombineInside(Application.dataPath + "/Sandbox", path);
    }

    public static string CombineAssetPath(string root, string location)
    {
        if (HotFix.Replaces(840, out string result, root, location))
            return result;
        return string.IsNullOrEmpty(root) ? location : $"{root}/{location}";
    }

    /// <summary>Moves a file and replaces an existing one. Returns false if the file does not exist.</summary>
    public static bool RenameAssetPath(string oldPath, string newPath)
    {
        if (HotFix.Replaces(841, out bool result, oldPath, newPath))
            return result;
        if (oldPath == newPath)
            return true;
        if (!File.Exists(oldPath))
            return false;
        if (File.Exists(newPath))
            Debug.LogWarning("文件之前存在，现在直接删除掉 " + newPath);
        CreateFileDirectory(newPath);
        File.Move(oldPath, newPath, overwrite: true);
        return true;
    }

    public static void CreateFileDirectory(string filePath)
    {
        if (HotFix.Replaces(842, filePath))
            return;
        Directory.CreateDirectory(Path.GetDirectoryName(Path.GetFullPath(filePath))!);
    }

    /// <summary>Copies a file. An existing one is always replaced, regardless of <paramref name="overwrite"/>.</summary>
    public static bool CopyAssetPath(string oldPath, string newPath, bool overwrite)
    {
        if (HotFix.Replaces(843, out bool result, oldPath, newPath, overwrite))
            return result;
        if (!File.Exists(oldPath))
            return false;
        CreateFileDirectory(newPath);
        AtomicFile.Copy(oldPath, newPath);
        return true;
    }

    public static void CreateEmptyFile(string filePath)
    {
        if (HotFix.Replaces(844, filePath))
            return;
        File.Open(filePath, FileMode.OpenOrCreate).Dispose();
    }

    public static bool DeleteAssetPath(string filename)
    {
        if (HotFix.Replaces(845, out bool result, filename))
            return result;
        if (File.Exists(filename))
            File.Delete(filename);
        return true;
    }

    /// <summary>Creates a folder. Returns false if it already exists.</summary>
    public static bool CreateDirectory(string directory)
    {
        if (HotFix.Replaces(846, out bool result, directory))
            return result;
        if (Directory.Exists(directory))
            return false;
        Directory.CreateDirectory(directory);
        return true;
    }

    /// <summary>Returns whether a file exists in the sandbox folder.</summary>
    public static bool CheckDocumentFileExist(string filePath)
    {
        if (HotFix.Replaces(847, out bool result, filePath))
            return result;
        return File.Exists(MakePersistentLoadPath(filePath));
    }

    public static string GetRegularPath(string path)
    {
        if (HotFix.Replaces(848, out string result, path))
            return result;
        return path.Replace('\\', '/');
    }

    public static string GetDirectory(string filePath)
    {
        if (HotFix.Replaces(849, out string result, filePath))
            return result;
        return Path.GetDirectoryName(GetRegularPath(filePath)) ?? "";
    }

    public static string ConvertToWWWPath(string path)
    {
        if (HotFix.Replaces(850, out string result, path))
            return result;
        return path;
    }

    /// <summary>Returns whether a text is the name of a file without a folder. A manifest must not contain other names.</summary>
    internal static bool IsFileName(string name) => name is not ("" or "." or "..") && name.IndexOfAny(['/', '\\', '\0']) < 0;

    /// <summary>
    /// Joins a folder and a relative path. Throws an exception if the result is outside of the folder, because the path may come
    /// from a downloaded manifest.
    /// </summary>
    static string CombineInside(string directory, string path)
    {
        string combinedPath = $"{directory}/{path}";
        return (Path.GetFullPath(combinedPath) + "/").StartsWith(Path.GetFullPath(directory) + "/", StringComparison.Ordinal)
            ? combinedPath
            : throw new ArgumentException($"The path \"{path}\" is outside of the folder {directory}.");
    }
}
