using System.Globalization;
using System.Text;
using System.Text.Json;
using Ambrix.AssetBundles;
using Engine;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// Saves values of scripts, each in a separate file in the directory "DUD". A key with slashes is saved in a subdirectory.
/// </summary>
[ScriptApi]
public sealed class UserDataUtils
{
    const string Example1 = "Example1";
    const string Example2 = "Setting/Default/Example2";

    static readonly string rootDirectory = Application.persistentDataPath + "/DUD/";

    /// <summary>The UTF-8 encoding, which throws an exception for invalid bytes.</summary>
    static readonly Encoding strictUtf8 = new UTF8Encoding(false, throwOnInvalidBytes: true);

    readonly List<string> keys = [Example1, Example2];

    UserDataUtils() { }

    public static UserDataUtils Instance => field ??= new();

    /// <summary>The content of a saved file: a key and its value as text.</summary>
    sealed class Data_serial
    {
        public string keys = "";
        public string values = "";
    }

    public void AddKey(string key)
    {
        if (HotFix.Replaces(437, this, key))
            return;
        if (keys.Contains(key))
            Debug.LogWarning(key + " has been Add in Data! ");
        else
            keys.Add(key);
    }

    public void ShowKeys()
    {
        if (HotFix.Replaces(438, this))
            return;
        for (int i = 0; i < keys.Count; i++)
            Debug.Log($"data lst[{i}] is {keys[i]}");
    }

    /// <summary>Saves any value as text. A byte array must contain valid UTF-8 text.</summary>
    public void Save(string key, object? value)
    {
        if (HotFix.Replaces(439, this, key, value))
            return;
        AddKey(key);
        string text = value is byte[] bytes
            ? strictUtf8.GetString(bytes)
            : Convert.ToString(value, CultureInfo.InvariantCulture) ?? "";
        // With an empty key, a file would otherwise be created instead of this directory, and no further value could be saved.
        Directory.CreateDirectory(rootDirectory);
        AtomicFile.Write(
            ClientDirectories.GetWritablePath(GetPath(key)),
            JsonUtility.ToJson(new Data_serial { keys = key, values = text })
        );
    }

    /// <summary>Returns the saved text, or an empty string if there is none.</summary>
    public string Read(string key)
    {
        if (HotFix.Replaces(440, out string result, this, key))
            return result;
        try
        {
            string path = ClientDirectories.GetReadablePath(GetPath(key));
            return File.Exists(path) ? JsonUtility.FromJson<Data_serial>(File.ReadAllText(path)).values : "";
        }
        catch (Exception exception) when (exception is IOException or UnauthorizedAccessException or JsonException)
        {
            Debug.Log("IOError-usr_data-Save");
            return "";
        }
    }

    static string GetPath(string key) => rootDirectory + key.Replace('\\', '/');
}
