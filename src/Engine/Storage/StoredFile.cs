using System.Text;
using System.Text.Json;
using System.Text.Unicode;
using Engine;

[assembly: Feature(typeof(StoredFormat))]

namespace Engine;

/// <summary>
/// Files in the stored form: JSON that people can read and write, comments included. A scene is {"objects": [...]}, a
/// template one scene object, an asset its fields under the full name of its type.
/// </summary>
/// <example>
/// <code>
/// {
///   "name": "lamp", "tag": "Effect", "layer": "Terrain", "active": false,
///   "transform": { "position": [0, 2, 0], "rotation": [0, 90, 0] },
///   "components": [ { "Engine.Light": { "range": 5, "cookie": "textures/lamp.png" } } ],
///   "children": [ ... ]
/// }
/// </code>
/// What is left out keeps its default. An "id" beside a name makes an object or component known to the rest of the file,
/// which refers to it as "#id"; any other text where an object belongs is the path of an asset.
/// </example>
public static class StoredFile
{
    /// <summary>Every object below another one takes two levels.</summary>
    internal const int MaxDepth = 4000;

    static readonly JsonDocumentOptions options = new()
    {
        CommentHandling = JsonCommentHandling.Skip,
        AllowTrailingCommas = true,
        MaxDepth = MaxDepth,
    };

    /// <summary>The text as JSON; of a broken one what can be saved. It may run on any thread.</summary>
    internal static JsonDocument Parse(ReadOnlyMemory<byte> text, string file)
    {
        // Editors on some systems put a mark before UTF-8 text.
        if (text.Span.StartsWith("\uFEFF"u8))
            text = text[3..];
        if (!Utf8.IsValid(text.Span))
            text = InUtf8(text.Span, file);
        try
        {
            return JsonDocument.Parse(text, options);
        }
        catch (JsonException)
        {
            return JsonDocument.Parse(BrokenText.Mend(text.Span, file), options);
        }
    }

    /// <summary>Some editors save texts in other ways. Only the letters are lost that look different there.</summary>
    static byte[] InUtf8(ReadOnlySpan<byte> text, string file)
    {
        string read = Encoding.UTF8.GetString(text);
        int line = read.AsSpan(0, read.IndexOf('\uFFFD')).Count('\n') + 1;
        Debug.LogError($"{file}, line {line}: the text is not in UTF-8, so some letters cannot be read");
        return Encoding.UTF8.GetBytes(read);
    }

    /// <summary>The topmost objects of a scene, not yet in it.</summary>
    internal static List<SceneObject> ReadScene(JsonDocument document, string file)
    {
        var reader = new StoreReader(file);
        if (IsScene(document, out JsonElement objects))
            return TreeRecord.Read(objects, reader);
        reader.Report("this is no scene: it has no list of objects");
        return [];
    }

    /// <summary>Loads a template or an asset; a component stands for the template that has it. Returns null for a scene.</summary>
    public static Object? LoadAsset(string path, ReadOnlyMemory<byte> content, Type type)
    {
        using JsonDocument document = Parse(content, path);
        if (IsScene(document, out _))
            return null;
        var reader = new StoreReader(path) { Made = asset => AssetFormats.Made(path, asset) };
        try
        {
            var asset = TreeRecord.Fits(document.RootElement)
                ? TreeRecord.Read(document.RootElement, reader).FirstOrDefault()
                : AssetRecord.Read(document.RootElement, reader);
            return asset?.As(type) is null ? null : asset;
        }
        catch (Exception e)
        {
            reader.Report("asset", e);
            return null;
        }
    }

    static bool IsScene(JsonDocument document, out JsonElement objects)
    {
        objects = default;
        return document.RootElement.ValueKind == JsonValueKind.Object
            && document.RootElement.TryGetProperty("objects", out objects);
    }

    /// <summary>The text of a scene with these topmost objects.</summary>
    public static byte[] WriteScene(IEnumerable<SceneObject> roots) =>
        StoreWriter.Write(writer => TreeRecord.WriteScene(roots, writer));

    /// <summary>The content of the file of a template or an asset: for textures and meshes a header and their data.</summary>
    public static byte[] Write(Object asset) =>
        asset switch
        {
            IOwnForm own => own.Write(),
            SceneObject template => StoreWriter.Write(writer => TreeRecord.Write(template, writer)),
            _ => StoreWriter.Write(writer => AssetRecord.Write(asset, writer)),
        };
}

sealed class StoredFormat : IAssetFormat
{
    /// <summary>Scripts know some assets and templates by the two other endings.</summary>
    public string[] Extensions => [".json", ".asset", ".prefab", ".mat"];

    public Object? Load(string path, ReadOnlyMemory<byte> content, Type type) => StoredFile.LoadAsset(path, content, type);
}
