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
    readonly Dictionary<Object, string> names = [];
    readonly HashSet<Object> referred = [];
    readonly Dictionary<Object, string> ids = [];

    /// <summary>The objects that have been written in the current pass.</summary>
    readonly HashSet<Object> written = [];

    /// <summary>A pool of buffers for nested texts.</summary>
    readonly Stack<ArrayBufferWriter<byte>> buffers = [];
    int listDepth;
    bool final;
    bool comparing;

    StoreWriter() { }

    public Utf8JsonWriter Json { get; private set; } = null!;

    public static byte[] Write(Action<StoreWriter> write)
    {
        var writer = new StoreWriter();
        writer.TextOf(() => write(writer));
        writer.ChooseIds();
        return [.. writer.TextOf(() => write(writer)), (byte)'\n'];
    }

    /// <summary>Starts the record of an object and writes its ID, if other objects refer to it.</summary>
    internal void WriteId(Object o, string name)
    {
        names[o] = name;
        written.Add(o);
        if (ids.TryGetValue(o, out string? id))
            Json.WriteString("id", id);
    }

    internal void WriteReference(Object? to)
    {
        // A plain transform has no record in the file, so refer to its scene object.
        if (to?.GetType() == typeof(Transform))
            to = ((Transform)to).sceneObject;
        if (!to.Exists() || to.neverStored)
            Json.WriteNullValue();
        else if (comparing)
            Json.WriteNumberValue(to.GetInstanceID());
        else if (written.Contains(to) || (!final || names.ContainsKey(to)) && to is SceneObject or Component)
            WriteIdOf(to); // In the first pass, the object may still follow.
        else if (AssetFormats.PathOf((to as Component)?.transform.root.sceneObject ?? to) is { } path)
            Json.WriteStringValue(path);
        else if (to is SettingsAsset)
            AssetRecord.Write(to, this);
        else
        {
            Debug.LogWarning($"A reference to {to} cannot be saved because the object is not stored in any file.", to);
            Json.WriteNullValue();
        }
    }

    public void WriteList<T>(IEnumerable<T> items, ValueFormat<T> format)
    {
        Json.WriteStartArray();
        int outer = listDepth;
        listDepth = Json.CurrentDepth;
        foreach (var item in items)
            format.Write(item, this);
        listDepth = outer;
        Json.WriteEndArray();
    }

    /// <summary>
    /// Writes a value on a single line. In lists, the line break must be added, because the JSON writer adds none for raw values.
    /// </summary>
    internal void WriteLine(string json) =>
        Json.WriteRawValue(Json.CurrentDepth == listDepth ? $"\n{new string(' ', 2 * listDepth)}{json}" : json);

    internal string TextOf<T>(T value) => Encoding.UTF8.GetString(TextOf(() => ValueFormat.Of<T>().Write(value, this)));

    /// <summary>Returns whether two values have the same stored form.</summary>
    internal bool Same<T>(ValueFormat<T> format, T a, T b)
    {
        bool outer = comparing;
        comparing = true;
        bool same = TextOf(() => format.Write(a, this)).AsSpan().SequenceEqual(TextOf(() => format.Write(b, this)));
        comparing = outer;
        return same;
    }

    void WriteIdOf(Object to)
    {
        referred.Add(to);
        Json.WriteStringValue("#" + ids.GetValueOrDefault(to));
    }

    void ChooseIds()
    {
        var taken = new HashSet<string>();
        foreach (var (o, name) in names.Where(named => referred.Contains(named.Key)))
        {
            string id = name;
            for (int number = 2; !taken.Add(id); number++)
                id = $"{name} {number}";
            ids[o] = id;
        }
        written.Clear();
        final = true;
    }

    byte[] TextOf(Action write)
    {
        Utf8JsonWriter outer = Json;
        // Reuse buffers: each needs several kilobytes, even for a single number.
        if (!buffers.TryPop(out var buffer))
            buffer = new();
        using (Json = new Utf8JsonWriter(buffer, options))
            write();
        Json = outer;
        byte[] text = buffer.WrittenSpan.ToArray();
        buffer.ResetWrittenCount();
        buffers.Push(buffer);
        return text;
    }
}
