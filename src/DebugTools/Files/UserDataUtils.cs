using System.Globalization;
using System.Text;
using System.Text.Json;
using Ambrix.AssetBundles;
using Engine;
using ScriptHost;

namespace VoskEngine;

/// <summary>Values that scripts keep, each in a file of its own below the folder "DUD". A key with slashes names folders as well.</summary>
[ScriptApi]
public sealed class UserDataUtils
{
    const string Example1 = "Example1";
    const string Example2 = "Setting/Default/Example2";

    static readonly string root = Application.persistentDataPath + "/DUD/";

    /// <summary>Refuses bytes that are no text.</summary>
    static readonly Encoding utf8 = new UTF8Encoding(false, throwOnInvalidBytes: true);

    readonly List<string> keys = [Example1, Example2];

    UserDataUtils() { }

    public static UserDataUtils Instance => field ??= new();

    /// <summary>What a file holds.</summary>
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

    /// <summary>Keeps the text of any value.</summary>
    public void Save(string key, object? value)
    {
        if (HotFix.Replaces(439, this, key, value))
            return;
        AddKey(key);
        string text = value is byte[] bytes ? utf8.GetString(bytes) : Convert.ToString(value, CultureInfo.InvariantCulture) ?? "";
        // An empty key would otherwise be a file in the place of this folder, and no other could be saved any more.
        Directory.CreateDirectory(root);
        WholeFile.Write(ClientFolders.Writable(PathOf(key)), JsonUtility.ToJson(new Data_serial { keys = key, values = text }));
    }

    /// <summary>The text of the value; empty when there is none.</summary>
    public string Read(string key)
    {
        if (HotFix.Replaces(440, out string result, this, key))
            return result;
        try
        {
            string path = ClientFolders.Readable(PathOf(key));
            return File.Exists(path) ? JsonUtility.FromJson<Data_serial>(File.ReadAllText(path)).values : "";
        }
        catch (Exception fault) when (fault is IOException or UnauthorizedAccessException or JsonException)
        {
            Debug.Log("IOError-usr_data-Save");
            return "";
        }
    }

    static string PathOf(string key) => root + key.Replace('\\', '/');
}
