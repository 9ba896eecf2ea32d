using System.Text;
using System.Text.Json;

namespace Engine;

/// <summary>
/// Reads the objects of a file. An invalid value is logged with its file, object and field, and the field keeps its previous
/// value. All other values are loaded.
/// </summary>
public sealed class StoreReader(string file)
{
    static readonly HashSet<(Type, string)> reportedNames = [];

    readonly Dictionary<string, Object> objectsById = [];
    readonly List<(string? Name, int Index)> fieldPath = [];

    /// <summary>Gets the object whose fields are being read.</summary>
    public Object? Owner { get; internal set; }

    /// <summary>Called for every asset and root object that has been created, before its fields are read.</summary>
    internal Action<Object>? OnCreated { get; init; }

    /// <summary>Reads a value. Errors are logged and not passed on.</summary>
    public void Read<T>(ValueFormat<T> format, ref T value, JsonElement json, string name) =>
        Read(format, ref value, json, (name, 0));

    /// <summary>Reads an element of a list. Errors are logged and not passed on.</summary>
    internal void Read<T>(ValueFormat<T> format, ref T value, JsonElement json, int index) =>
        Read(format, ref value, json, (null, index));

    void Read<T>(ValueFormat<T> format, ref T value, JsonElement json, (string?, int) pathEntry)
    {
        fieldPath.Add(pathEntry);
        try
        {
            format.Read(ref value, json, this);
        }
        catch (Exception e) when (e is InvalidOperationException or FormatException)
        {
            Report($"{Shorten(json.GetRawText())} is not a valid {typeof(T).Name}");
        }
        catch (Exception e)
        {
            Report(IsContentError(e) ? e.Message : e.ToString());
        }
        fieldPath.RemoveAt(fieldPath.Count - 1);
    }

    /// <summary>Reads the fields of an object. An error is logged if the JSON is not an object.</summary>
    internal void Read(Object target, JsonElement fields)
    {
        if (fields.ValueKind == JsonValueKind.Object)
            StoredType.Get(target.GetType()).Read(target, fields, this);
        else
            Report($"{Shorten(fields.GetRawText())} is not a JSON object with fields");
    }

    /// <summary>Makes an object available to the references in the file that contain its ID.</summary>
    internal void RegisterId(JsonElement id, Object o)
    {
        if (!objectsById.TryAdd(GetString(id), o))
            Report($"the id \"{id.GetString()}\" occurs twice");
    }

    /// <summary>Returns a string. Throws an exception if the JSON value is null.</summary>
    internal static string GetString(JsonElement json) =>
        json.GetString() ?? throw new StoredFormatException("null is not a valid string");

    /// <summary>
    /// Returns the object that a reference in the file refers to. Throws a <see cref="StoredFormatException"/> if there is
    /// none.
    /// </summary>
    internal Object Find(string reference, Type type) =>
        reference.StartsWith('#')
            ? objectsById.GetValueOrDefault(reference[1..])
                ?? throw new StoredFormatException($"no object of the file has the id \"{reference[1..]}\"")
            : Resources.Find(reference, type)
                ?? throw new StoredFormatException($"there is no {type.Name} at \"{reference}\" in the content");

    /// <summary>Reads an asset that is embedded in the file.</summary>
    internal Object? ReadAsset(JsonElement json)
    {
        var previousOwner = Owner;
        var asset = AssetRecord.Read(json, this);
        Owner = previousOwner;
        return asset;
    }

    internal void ReportUnknownField(Type type, string name, IEnumerable<string> knownNames)
    {
        lock (reportedNames)
            if (!reportedNames.Add((type, name)))
                return;
        Debug.LogWarning(
            $"{GetLocation(name)}: {type} has no such stored field, only {string.Join(", ", knownNames)}{Spelling.GetHint(name, knownNames)}"
        );
    }

    /// <summary>
    /// Logs a warning once if an unused name is similar to an existing one. This is for types that accept arbitrary names.
    /// </summary>
    public void ReportSimilarName(Type type, string name, IEnumerable<string> knownNames)
    {
        if (Spelling.FindNearest(name, knownNames) is not { } nearest)
            return;
        lock (reportedNames)
            if (!reportedNames.Add((type, name)))
                return;
        Debug.LogWarning($"{GetLocation(name)}: this name is not used. Did you mean \"{nearest}\"?");
    }

    internal void Report(string context, Exception e) => Report($"{context}: {(IsContentError(e) ? e.Message : e)}");

    internal void Report(string problem) => Debug.LogError($"{GetLocation()}: {problem}");

    /// <summary>
    /// Returns the current position for messages, for example: scenes/town.json, World/Lamp, Engine.Light, colors[2].
    /// </summary>
    string GetLocation(string? field = null)
    {
        var text = new StringBuilder(file);
        if (Owner is SceneObject or Component)
            text.Append(", ").Append(GetPath((Owner as SceneObject ?? ((Component)Owner).sceneObject).transform));
        if (Owner is not (null or SceneObject))
            text.Append(", ").Append(Owner.GetType());
        string separator = ", ";
        foreach (var (name, index) in fieldPath)
        {
            if (name is null)
                text.Append($"[{index}]");
            else
                text.Append(separator).Append(name);
            separator = ".";
        }
        if (field is not null)
            text.Append(separator).Append(field);
        return text.ToString();
    }

    /// <summary>
    /// Returns whether the exception was caused by the content of the file. For all others, the stack trace is needed.
    /// </summary>
    static bool IsContentError(Exception e) =>
        e is StoredFormatException or ArgumentException or InvalidOperationException or FormatException;

    static string GetPath(Transform transform) =>
        transform.parent is { } parent ? $"{GetPath(parent)}/{transform.name}" : transform.name;

    internal static string Shorten(string text) => text.Length <= 60 ? text : text[..57] + "...";
}
