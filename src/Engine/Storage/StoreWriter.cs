using System.Buffers;
using System.Text;
using System.Text.Encodings.Web;
using System.Text.Json;

namespace Engine;

/// <summary>
/// Writes the objects of a file. Objects to which others in the file refer get an ID made from their names. These objects are
/// only known at the end, so everything is written twice.
/// </summary>
public sealed class StoreWriter
{
    static readonly JsonWriterOptions options = new()
    {
        Indented = true,
        Encoder = JavaScriptEncoder.UnsafeRelaxedJsonEscaping,
        MaxDepth = StoredFile.MaxDepth,
    };

    /// <summary>The objects in the file and their preferred IDs. The dictionary is complete after the first pass.</summary>
    readonly Dictionary<Object, string> preferredIds = [];
    readonly HashSet<Object> referencedObjects = [];
    readonly Dictionary<Object, string> ids = [];

    /// <summary>The objects that have been written in the current pass.</summary>
    readonly HashSet<Object> writtenObjects = [];

    /// <summary>A pool of buffers for values that are serialized separately.</summary>
    readonly Stack<ArrayBufferWriter<byte>> buffers = [];
    int listDepth;
    bool isFinalPass;
    bool isComparing;

    StoreWriter() { }

    public Utf8JsonWriter Json { get; private set; } = null!;

    public static byte[] Write(Action<StoreWriter> write)
    {
        var writer = new StoreWriter();
        writer.Serialize(() => write(writer));
        writer.AssignIds();
        return [.. writer.Serialize(() => write(writer)), (byte)'\n'];
    }

    /// <summary>Starts the record of an object and writes its ID, if other objects refer to it.</summary>
    internal void WriteId(Object o, string name)
    {
        preferredIds[o] = name;
        writtenObjects.Add(o);
        if (ids.TryGetValue(o, out string? id))
            Json.WriteString("id", id);
    }

    internal void WriteReference(Object? target)
    {
        // A plain transform has no record in the file, so refer to its scene object.
        if (target?.GetType() == typeof(Transform))
            target = ((Transform)target).sceneObject;
        if (!target.Exists() || target.neverStored)
            Json.WriteNullValue();
        else if (isComparing)
            Json.WriteNumberValue(target.GetInstanceID());
        else if (
            writtenObjects.Contains(target)
            || (!isFinalPass || preferredIds.ContainsKey(target)) && target is SceneObject or Component
        )
            WriteIdReference(target); // In the first pass, the object may still follow.
        else if (AssetFormats.GetPath((target as Component)?.transform.root.sceneObject ?? target) is { } path)
            Json.WriteStringValue(path);
        else if (target is SettingsAsset)
            AssetRecord.Write(target, this);
        else
        {
            Debug.LogWarning($"A reference to {target} cannot be saved because the object is not stored in any file.", target);
            Json.WriteNullValue();
        }
    }

    public void WriteList<T>(IEnumerable<T> items, ValueFormat<T> format)
    {
        Json.WriteStartArray();
        int previousDepth = listDepth;
        listDepth = Json.CurrentDepth;
        foreach (var item in items)
            format.Write(item, this);
        listDepth = previousDepth;
        Json.WriteEndArray();
    }

    /// <summary>
    /// Writes a value on a single line. In lists, the line break must be added, because the JSON writer adds none for raw values.
    /// </summary>
    internal void WriteLine(string json) =>
        Json.WriteRawValue(Json.CurrentDepth == listDepth ? $"\n{new string(' ', 2 * listDepth)}{json}" : json);

    internal string Serialize<T>(T value) => Encoding.UTF8.GetString(Serialize(() => ValueFormat.Get<T>().Write(value, this)));

    /// <summary>Returns whether two values have the same stored form.</summary>
    internal bool HasEqualForm<T>(ValueFormat<T> format, T a, T b)
    {
        bool wasComparing = isComparing;
        isComparing = true;
        bool isEqual = Serialize(() => format.Write(a, this)).AsSpan().SequenceEqual(Serialize(() => format.Write(b, this)));
        isComparing = wasComparing;
        return isEqual;
    }

    void WriteIdReference(Object target)
    {
        referencedObjects.Add(target);
        Json.WriteStringValue("#" + ids.GetValueOrDefault(target));
    }

    void AssignIds()
    {
        var usedIds = new HashSet<string>();
        foreach (var (o, name) in preferredIds.Where(entry => referencedObjects.Contains(entry.Key)))
        {
            string id = name;
            for (int number = 2; !usedIds.Add(id); number++)
                id = $"{name} {number}";
            ids[o] = id;
        }
        writtenObjects.Clear();
        isFinalPass = true;
    }

    byte[] Serialize(Action write)
    {
        Utf8JsonWriter previousWriter = Json;
        // Reuse buffers: each needs several kilobytes, even for a single number.
        if (!buffers.TryPop(out var buffer))
            buffer = new();
        using (Json = new Utf8JsonWriter(buffer, options))
            write();
        Json = previousWriter;
        byte[] result = buffer.WrittenSpan.ToArray();
        buffer.ResetWrittenCount();
        buffers.Push(buffer);
        return result;
    }
}
