using System.Text;
using System.Text.Json;
using System.Text.Unicode;
using Engine;

[assembly: Feature(typeof(StoredFileFormat))]

namespace Engine;

/// <summary>
/// Reads and writes the JSON files of scenes, templates and assets. They can be edited by hand and may contain comments. A scene
/// is {"objects": [...]}, a template is a single scene object, and an asset consists of its fields under the full name of its
/// type.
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
/// Missing fields keep their default values. An object or component with an "id" can be referred to by "#id" in the same file.
/// Any other string in the place of an object is the path of an asset.
/// </example>
public static class StoredFile
{
    /// <summary>The maximum depth of the JSON. Each level of the object hierarchy needs two levels.</summary>
    internal const int MaxDepth = 4000;

    static readonly JsonDocumentOptions options = new()
    {
        CommentHandling = JsonCommentHandling.Skip,
        AllowTrailingCommas = true,
        MaxDepth = MaxDepth,
    };

    /// <summary>
    /// Parses a JSON text. If it is invalid, the part before the error is used. The method can be called on any thread.
    /// </summary>
    internal static JsonDocument Parse(ReadOnlyMemory<byte> text, string file)
    {
        // Some editors start UTF-8 files with a byte order mark.
        if (text.Span.StartsWith("\uFEFF"u8))
            text = text[3..];
        if (!Utf8.IsValid(text.Span))
            text = ConvertToUtf8(text.Span, file);
        try
        {
            return JsonDocument.Parse(text, options);
        }
        catch (JsonException)
        {
            return JsonDocument.Parse(JsonRepairer.Repair(text.Span, file), options);
        }
    }

    /// <summary>
    /// Replaces the invalid characters in a text that is not valid UTF-8, and logs the line of the first one.
    /// </summary>
    static byte[] ConvertToUtf8(ReadOnlySpan<byte> text, string file)
    {
        string decodedText = Encoding.UTF8.GetString(text);
        int line = decodedText.AsSpan(0, decodedText.IndexOf('\uFFFD')).Count('\n') + 1;
        Debug.LogError($"{file}, line {line}: the text is not in UTF-8, so some characters cannot be read");
        return Encoding.UTF8.GetBytes(decodedText);
    }

    /// <summary>Creates the root objects of a scene. They are not added to the scene yet.</summary>
    internal static List<SceneObject> ReadScene(JsonDocument document, string file)
    {
        var reader = new StoreReader(file);
        if (IsScene(document, out JsonElement objects))
            return SceneObjectRecord.Read(objects, reader);
        reader.Report("this is not a scene: the list \"objects\" is missing");
        return [];
    }

    /// <summary>
    /// Loads a template or an asset. If the type is a component, the template that contains the component is loaded. Returns
    /// null for a scene, or if the file contains no object of the type.
    /// </summary>
    public static Object? LoadAsset(string path, ReadOnlyMemory<byte> content, Type type)
    {
        using JsonDocument document = Parse(content, path);
        if (IsScene(document, out _))
            return null;
        var reader = new StoreReader(path) { OnCreated = asset => AssetFormats.RegisterIncomplete(path, asset) };
        try
        {
            var asset = SceneObjectRecord.IsSceneObject(document.RootElement)
                ? SceneObjectRecord.Read(document.RootElement, reader).FirstOrDefault()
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

    /// <summary>Returns the content of a scene file with the given root objects.</summary>
    public static byte[] WriteScene(IEnumerable<SceneObject> roots) =>
        StoreWriter.Write(writer => SceneObjectRecord.WriteScene(roots, writer));

    /// <summary>
    /// Returns the file content of a template or an asset. For textures and meshes, it consists of a header and binary data.
    /// </summary>
    public static byte[] Write(Object asset) =>
        asset switch
        {
            ICustomFileFormat customAsset => customAsset.Write(),
            SceneObject template => StoreWriter.Write(writer => SceneObjectRecord.Write(template, writer)),
            _ => StoreWriter.Write(writer => AssetRecord.Write(asset, writer)),
        };
}

sealed class StoredFileFormat : IAssetFormat
{
    /// <summary>
    /// Gets the file name extensions. Scripts refer to some assets and templates by extensions other than .json.
    /// </summary>
    public string[] Extensions => [".json", ".asset", ".prefab", ".mat"];

    public Object? Load(string path, ReadOnlyMemory<byte> content, Type type) => StoredFile.LoadAsset(path, content, type);
}
