using Ambrix.AssetBundles;
using Engine;
using Logging;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// Saves texts of scripts in the data directory. A file always contains either its complete old text or its complete new text,
/// even if the client is killed.
/// </summary>
[ScriptApi]
public static class StorageUtil
{
    public static void SaveStreamToFile(string file_name, string content)
    {
        if (!HotFix.Replaces(431, file_name, content))
            AtomicFile.Write(ClientDirectories.GetWritablePath(GetPath(file_name)), content);
    }

    /// <summary>Returns the text of a file, or an empty string if the file does not exist.</summary>
    public static string LoadStreamFromFile(string file_name)
    {
        if (HotFix.Replaces(432, out string result, file_name))
            return result;
        string path = ClientDirectories.GetReadablePath(GetPath(file_name));
        Debug.Log("load data from file " + path);
        return File.Exists(path) ? File.ReadAllText(path) : "";
    }

    /// <summary>
    /// Deletes the game's data files: the directory "XStorageData", and all files with the extension ".data" or ".db" that are
    /// directly in the data directory.
    /// </summary>
    public static void ClearAllFiles()
    {
        if (HotFix.Replaces(433))
            return;
        foreach (string file in Directory.GetFiles(Application.persistentDataPath))
            if (Path.GetExtension(file) is ".data" or ".db")
                File.Delete(file);
        string storageDirectory = GetPath("XStorageData");
        if (Directory.Exists(storageDirectory))
            Directory.Delete(storageDirectory, recursive: true);
    }

    /// <summary>
    /// Deletes a file or directory. If the path is the data directory itself, accounts, settings and files that the running
    /// client needs are kept.
    /// </summary>
    public static void ClearDBByPath(string path)
    {
        if (HotFix.Replaces(434, path))
            return;
        path = ClientDirectories.GetFullPath(path);
        if (File.Exists(path))
            ProcessFile(path);
        else if (Directory.Exists(path))
            ProcessDirectory(path);
        else
        {
            Console.WriteLine($"{Printable.Escape(path)} is not a valid file or directory.");
            return;
        }
        Debug.Log("成功删除DB");
    }

    public static void ProcessDirectory(string targetDirectory)
    {
        if (HotFix.Replaces(435, targetDirectory))
            return;
        if (!ClientDirectories.IsDataDirectory(targetDirectory))
        {
            Directory.Delete(ClientDirectories.GetWritablePath(targetDirectory), recursive: true);
            return;
        }
        foreach (string entry in Directory.GetFileSystemEntries(ClientDirectories.DataDirectory))
        {
            if (ClientDirectories.IsProtected(entry) || ClientDirectories.IsInUse(entry))
                continue;
            if (File.Exists(entry))
                File.Delete(entry);
            else
                Directory.Delete(entry, recursive: true);
        }
    }

    public static void ProcessFile(string path)
    {
        if (!HotFix.Replaces(436, path))
            File.Delete(ClientDirectories.GetWritablePath(path));
    }

    static string GetPath(string name) => Application.persistentDataPath + "/" + name;
}
