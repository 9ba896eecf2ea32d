using System.Text;
using System.Text.Json;

namespace Engine;

/// <summary>
/// Reads the objects of one file. Whatever does not fit is reported with file, object and field, and leaves the field as
/// it was; everything else is loaded.
/// </summary>
public sealed class StoreReader(string file)
{
    static readonly HashSet<(Type, string)> unknownFields = [];

    readonly Dictionary<string, Object> ids = [];
    readonly List<(string? Name, int Index)> trail = [];

    /// <summary>The object whose fields are being read.</summary>
    public Object? Owner { get; internal set; }

    /// <summary>Hears of every asset and topmost object that has been made, before its fields are filled in.</summary>
    internal Action<Object>? Made { get; init; }

    /// <summary>Reads one value; a fault in it goes no further.</summary>
    public void Read<T>(ValueFormat<T> format, ref T value, JsonElement json, string name) =>
        Read(format, ref value, json, (name, 0));

    /// <summary>Reads one element of a list.</summary>
    internal void Read<T>(ValueFormat<T> format, ref T value, JsonElement json, int index) =>
        Read(format, ref value, json, (null, index));

    void Read<T>(ValueFormat<T> format, ref T value, JsonElement json, (string?, int) where)
    {
        trail.Add(where);
        try
        {
            format.Read(ref value, json, this);
        }
        catch (Exception e) when (e is InvalidOperationException or FormatException)
        {
            Report($"{Shortened(json.GetRawText())} is no {typeof(T).Name}");
        }
        catch (Exception e)
        {
            Report(IsAboutText(e) ? e.Message : e.ToString());
        }
        trail.RemoveAt(trail.Count - 1);
    }

    /// <summary>Fills in the fields of an object; a text that is no set of fields is reported.</summary>
    internal void Read(Object target, JsonElement fields)
    {
        if (fields.ValueKind == JsonValueKind.Object)
            StoredType.Of(target.GetType()).Read(target, fields, this);
        else
            Report($"{Shortened(fields.GetRawText())} is no set of fields");
    }

    /// <summary>Makes an object known by the id that the file gives it.</summary>
    internal void Name(JsonElement id, Object o)
    {
        if (!ids.TryAdd(Text(id), o))
            Report($"the id \"{id.GetString()}\" occurs twice");
    }

    /// <summary>A text that cannot be null.</summary>
    internal static string Text(JsonElement json) => json.GetString() ?? throw new StoredFormException("null is no text");

    /// <summary>The object that a text in the file refers to.</summary>
    internal Object Find(string reference, Type type) =>
        reference.StartsWith('#')
            ? ids.GetValueOrDefault(reference[1..])
                ?? throw new StoredFormException($"no object of the file has the id \"{reference[1..]}\"")
            : Resources.Find(reference, type)
                ?? throw new StoredFormException($"there is no {type.Name} at \"{reference}\" in the content");

    /// <summary>An asset that is written out where it is used.</summary>
    internal Object? ReadAsset(JsonElement json)
    {
        var outer = Owner;
        var asset = AssetRecord.Read(json, this);
        Owner = outer;
        return asset;
    }

    internal void UnknownField(Type type, string name, IEnumerable<string> known)
    {
        lock (unknownFields)
            if (!unknownFields.Add((type, name)))
                return;
        Debug.LogWarning(
            $"{Place(name)}: {type} has no such stored field, only {string.Join(", ", known)}{Spelling.Hint(name, known)}"
        );
    }

    /// <summary>A name that the type may well have had, and that is nearly one which it has; told once.</summary>
    public void DoubtfulName(Type type, string name, IEnumerable<string> known)
    {
        if (Spelling.Nearest(name, known) is not { } near)
            return;
        lock (unknownFields)
            if (!unknownFields.Add((type, name)))
                return;
        Debug.LogWarning($"{Place(name)}: nobody asks for this. Is it \"{near}\"?");
    }

    internal void Report(string part, Exception e) => Report($"{part}: {(IsAboutText(e) ? e.Message : e)}");

    internal void Report(string problem) => Debug.LogError($"{Place()}: {problem}");

    /// <summary>For example: scenes/town.json, World/Lamp, Engine.Light, colours[2].</summary>
    string Place(string? field = null)
    {
        var text = new StringBuilder(file);
        if (Owner is SceneObject or Component)
            text.Append(", ").Append(PathOf((Owner as SceneObject ?? ((Component)Owner).sceneObject).transform));
        if (Owner is not (null or SceneObject))
            text.Append(", ").Append(Owner.GetType());
        string separator = ", ";
        foreach (var (name, index) in trail)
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

    /// <summary>Whether the fault is the text's. Any other has to show where in the program it comes from.</summary>
    static bool IsAboutText(Exception e) =>
        e is StoredFormException or ArgumentException or InvalidOperationException or FormatException;

    static string PathOf(Transform transform) =>
        transform.parent is { } parent ? $"{PathOf(parent)}/{transform.name}" : transform.name;

    internal static string Shortened(string text) => text.Length <= 60 ? text : text[..57] + "...";
}
