using System.Text.Json;
using System.Text.Json.Nodes;
using Engine.Platform;

namespace Engine;

/// <summary>
/// The settings that a user can change without changing the client. "settings.json" in the content folder contains the default
/// values, each with a comment. A file of the same name in the data folder contains the values that the user changed.
/// </summary>
public static class Settings
{
    const string FileName = "settings.json";

    static readonly JsonSerializerOptions options = new() { IncludeFields = true };
    static readonly JsonDocumentOptions documentOptions = new()
    {
        CommentHandling = JsonCommentHandling.Skip,
        AllowTrailingCommas = true,
    };

    static readonly Dictionary<string, JsonElement> values = [];

    /// <summary>
    /// Reads the default settings and the settings of the user. Throws a <see cref="StartException"/> if one of the files is
    /// invalid or cannot be read.
    /// </summary>
    public static void Load()
    {
        values.Clear();
        if (Resources.LoadText(FileName) is { } text)
            Parse(text, FileName);
        string userFile = Path.Combine(Application.persistentDataPath, FileName);
        if (!File.Exists(userFile))
            return;
        string[] defaultNames = [.. values.Keys];
        Parse(ReadFile(userFile), userFile);
        if (values.Keys.Except(defaultNames).ToArray() is { Length: > 0 } unknownNames)
            Debug.LogWarning($"{userFile} contains unknown settings: {string.Join(", ", unknownNames)}");
    }

    /// <summary>
    /// Returns the value of a setting, or the fallback if the setting is not defined. The value can be a number, string, list
    /// or record. Throws a <see cref="StartException"/> if the value has another type.
    /// </summary>
    public static T Get<T>(string name, T fallback)
    {
        if (!values.TryGetValue(name, out JsonElement value))
            return fallback;
        // Strings and numbers do not need the serializer, which takes long to initialize.
        if (
            value.ValueKind is not (JsonValueKind.Array or JsonValueKind.Object)
            && JsonValue.Create(value)?.TryGetValue(out T? primitive) is true
        )
            return primitive;
        try
        {
            return value.Deserialize<T>(options) ?? fallback;
        }
        catch (JsonException)
        {
            throw new StartException($"The setting \"{name}\" cannot be {value.GetRawText()}.");
        }
    }

    static string ReadFile(string path)
    {
        try
        {
            return File.ReadAllText(path);
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            throw new StartException($"The settings in {path} cannot be read: {e.Message}");
        }
    }

    static void Parse(string text, string path)
    {
        try
        {
            using var document = JsonDocument.Parse(text, documentOptions);
            if (document.RootElement.ValueKind != JsonValueKind.Object)
                throw new JsonException("The file contains no JSON object.");
            foreach (JsonProperty setting in document.RootElement.EnumerateObject())
                values[setting.Name] = setting.Value.Clone();
        }
        catch (JsonException e)
        {
            string line = e.LineNumber is { } lineIndex ? $"line {lineIndex + 1}: " : "";
            throw new StartException($"The settings in {path} cannot be read: {line}{e.GetShortMessage()}");
        }
    }
}
