using Ambrix.AssetBundles;
using Engine;
using Logging;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// Texts that scripts keep in the data folder. Whenever the client ends, a file holds the whole of its old text or of its new one.
/// </summary>
[ScriptApi]
public static class StorageUtil
{
    public static void SaveStreamToFile(string file_name, string content)
    {
        if (!HotFix.Replaces(431, file_name, content))
            WholeFile.Write(ClientFolders.Writable(PathOf(file_name)), content);
    }

    /// <summary>Empty when there is no such file.</summary>
    public static string LoadStreamFromFile(string file_name)
    {
        if (HotFix.Replaces(432, out string result, file_name))
            return result;
        string path = ClientFolders.Readable(PathOf(file_name));
        Debug.Log("load data from file " + path);
        return File.Exists(path) ? File.ReadAllText(path) : "";
    }

    /// <summary>Deletes the game's data files: those ending in ".data" or ".db", and the folder "XStorageData".</summary>
    public static void ClearAllFiles()
    {
        if (HotFix.Replaces(433))
            return;
        foreach (string file in Directory.GetFiles(Application.persistentDataPath))
            if (Path.GetExtension(file) is ".data" or ".db")
                File.Delete(file);
        string stored = PathOf("XStorageData");
        if (Directory.Exists(stored))
            Directory.Delete(stored, recursive: true);
    }

    /// <summary>Deletes a file or a folder. Of the data folder itself accounts, settings and what the running client works with stay.</summary>
    public static void ClearDBByPath(string path)
    {
        if (HotFix.Replaces(434, path))
            return;
        path = ClientFolders.FullPath(path);
        if (File.Exists(path))
            ProcessFile(path);
        else if (Directory.Exists(path))
            ProcessDirectory(path);
        else
        {
            Console.WriteLine($"{Printable.Quote(path)} is not a valid file or directory.");
            return;
        }
        Debug.Log("成功删除DB");
    }

    public static void ProcessDirectory(string targetDirectory)
    {
        if (HotFix.Replaces(435, targetDirectory))
            return;
        if (!ClientFolders.IsData(targetDirectory))
        {
            Directory.Delete(ClientFolders.Writable(targetDirectory), recursive: true);
            return;
        }
        foreach (string entry in Directory.GetFileSystemEntries(ClientFolders.Data))
        {
            if (ClientFolders.IsKept(entry) || ClientFolders.IsInUse(entry))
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
            File.Delete(ClientFolders.Writable(path));
    }

    static string PathOf(string name) => Application.persistentDataPath + "/" + name;
}
