using System.Text;
using System.Text.Json;
using Engine;
using Engine.Rendering;
using Engine.Sound;
using Engine.Video;

namespace Packer;

/// <summary>An asset file of the content directories, or a file that the packer creates from several of them.</summary>
sealed class ContentFile(string path, byte[] content)
{
    /// <summary>
    /// The directories of shaders that only scenes use. These shaders are packed into the store, as are all other assets of
    /// scenes.
    /// </summary>
    static readonly string[] sceneShaderDirectories = ["shaders/Objects/", "shaders/Sky/"];

    /// <summary>The extensions of stored files, which can refer to other assets.</summary>
    static readonly string[] storedExtensions = [".json", ".asset", ".prefab", ".mat", ".controller"];

    static readonly string[] mediaExtensions = [PackedBank.Extension, .. VideoClip.Extensions];

    static readonly JsonReaderOptions readerOptions = new()
    {
        CommentHandling = JsonCommentHandling.Skip,
        AllowTrailingCommas = true,
        MaxDepth = 4000,
    };

    /// <summary>Gets the path relative to the content directory. Other assets use it to refer to this asset.</summary>
    public string Path { get; } = path;

    /// <summary>
    /// Gets the content of the file. Text has no byte order mark, because the readers would treat the mark as part of the text.
    /// </summary>
    public byte[] Content { get; } =
        IsStoredFile(path) && content.AsSpan().StartsWith(Encoding.UTF8.Preamble)
            ? content[Encoding.UTF8.Preamble.Length..]
            : content;

    /// <summary>Gets whether the client needs the file before scripts can open a store.</summary>
    public bool IsBuiltIn =>
        !Path.StartsWith("Assets/", StringComparison.Ordinal)
        && !sceneShaderDirectories.Any(directory => Path.StartsWith(directory, StringComparison.Ordinal));

    /// <summary>
    /// Gets the name of the file's bundle. The assets of a directory share a bundle. Each shader has a separate bundle with the
    /// path of its file, because shaders are found by name. Sound banks and videos have separate bundles, because they are
    /// large and not all needed at the same time.
    /// </summary>
    public string BundleName => IsShader || IsMedia ? Path : System.IO.Path.GetDirectoryName(Path)!;

    /// <summary>Gets the tags of the bundle. For a shader, these are the key "shader" and the name of the shader.</summary>
    public string[] BundleTags => IsShader ? ["shader", ShaderFiles.GetName(Path)] : [];

    /// <summary>Gets all strings in a stored file. The paths of the assets that it uses are among them.</summary>
    public List<string> Strings => field ??= ReadStrings();

    bool IsShader => Path.EndsWith(".shader", StringComparison.Ordinal);

    static bool IsStoredFile(string path) =>
        storedExtensions.Any(extension => path.EndsWith(extension, StringComparison.OrdinalIgnoreCase));

    bool IsMedia => mediaExtensions.Any(extension => Path.EndsWith(extension, StringComparison.OrdinalIgnoreCase));

    List<string> ReadStrings()
    {
        var strings = new List<string>();
        if (!IsStoredFile(Path))
            return strings;
        var reader = new Utf8JsonReader(Content, readerOptions);
        try
        {
            while (reader.Read())
            {
                if (reader.TokenType == JsonTokenType.String)
                    strings.Add(reader.GetString()!);
            }
        }
        catch (JsonException e)
        {
            throw new InvalidDataException($"{Path}, line {e.LineNumber + 1}: {e.GetShortMessage()}");
        }
        catch (InvalidOperationException)
        {
            int line = Content.AsSpan(0, (int)reader.TokenStartIndex).Count((byte)'\n') + 1;
            throw new InvalidDataException($"{Path}, line {line}: The text is not valid UTF-8.");
        }
        return strings;
    }
}
