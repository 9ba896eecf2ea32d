using System.Text.Json;
using System.Text.Json.Nodes;
using Engine.Platform;

namespace Engine;

/// <summary>
/// What a person can set about the client without changing it. "settings.json" of the content holds the values it
/// comes with, each with a line on what it does; a file of the same name in the data folder holds those that the person
/// changed. Code asks by name, where the value is needed.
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

    /// <summary>Reads both files; a broken one is a reason not to start.</summary>
    public static void Load()
    {
        values.Clear();
        if (Resources.LoadText(FileName) is { } text)
            Read(text, FileName);
        string own = Path.Combine(Application.persistentDataPath, FileName);
        if (!File.Exists(own))
            return;
        string[] known = [.. values.Keys];
        Read(ReadFile(own), own);
        if (values.Keys.Except(known).ToArray() is { Length: > 0 } unknown)
            Debug.LogWarning($"{own} has settings that the client does not know: {string.Join(", ", unknown)}");
    }

    /// <summary>The value of that name, which can be a number, a text, a list or a record.</summary>
    public static T Get<T>(string name, T fallback)
    {
        if (!values.TryGetValue(name, out JsonElement value))
            return fallback;
        // The serializer takes long to get going, and texts and numbers need none.
        if (
            value.ValueKind is not (JsonValueKind.Array or JsonValueKind.Object)
            && JsonValue.Create(value)?.TryGetValue(out T? simple) is true
        )
            return simple;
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

    static void Read(string text, string path)
    {
        try
        {
            using var read = JsonDocument.Parse(text, documentOptions);
            if (read.RootElement.ValueKind != JsonValueKind.Object)
                throw new JsonException("It holds no settings.");
            foreach (JsonProperty setting in read.RootElement.EnumerateObject())
                values[setting.Name] = setting.Value.Clone();
        }
        catch (JsonException e)
        {
            string line = e.LineNumber is { } above ? $"line {above + 1}: " : "";
            throw new StartException($"The settings in {path} cannot be read: {line}{e.Sentence()}");
        }
    }
}
