using System.Text;
using System.Text.Json;
using Engine;
using Engine.Rendering;
using Engine.Sound;
using Engine.Video;

namespace Packer;

/// <summary>An asset as it lies in the content folder.</summary>
sealed class ContentFile(string path, byte[] content)
{
    /// <summary>Shaders that only scenes use: they lie in the store, with everything else that scenes need.</summary>
    static readonly string[] sceneShaders = ["shaders/Objects/", "shaders/Sky/"];

    /// <summary>Files in the stored form, which refer to others.</summary>
    static readonly string[] stored = [".json", ".asset", ".prefab", ".mat", ".controller"];

    static readonly string[] media = [PackedBank.Extension, .. VideoClip.Extensions];

    static readonly JsonReaderOptions json = new()
    {
        CommentHandling = JsonCommentHandling.Skip,
        AllowTrailingCommas = true,
        MaxDepth = 4000,
    };

    /// <summary>The path below the content folder, by which other assets refer to it.</summary>
    public string Path { get; } = path;

    /// <summary>Without the mark that some editors put before a text: whoever reads it would take that for a part of it.</summary>
    public byte[] Content { get; } =
        IsStored(path) && content.AsSpan().StartsWith(Encoding.UTF8.Preamble)
            ? content[Encoding.UTF8.Preamble.Length..]
            : content;

    /// <summary>The client needs the file before scripts can open a store.</summary>
    public bool IsBuiltIn =>
        !Path.StartsWith("Assets/", StringComparison.Ordinal)
        && !sceneShaders.Any(folder => Path.StartsWith(folder, StringComparison.Ordinal));

    /// <summary>
    /// The assets of a folder share a bundle. Each shader has one of its own, named like its file: that is how shaders are
    /// found by their names. So have sound banks and clips, which are large and not all needed at once.
    /// </summary>
    public string BundleName => IsShader || IsMedia ? Path : System.IO.Path.GetDirectoryName(Path)!;

    /// <summary>The tags that its bundle gets: for a shader its name, behind the key that says so.</summary>
    public string[] BundleTags => IsShader ? ["shader", ShaderFiles.NameOf(Path)] : [];

    /// <summary>Every text in a file in the stored form; where an asset is used, its path is one of them.</summary>
    public List<string> Texts => field ??= ReadTexts();

    bool IsShader => Path.EndsWith(".shader", StringComparison.Ordinal);

    static bool IsStored(string path) => stored.Any(ending => path.EndsWith(ending, StringComparison.OrdinalIgnoreCase));

    bool IsMedia => media.Any(ending => Path.EndsWith(ending, StringComparison.OrdinalIgnoreCase));

    List<string> ReadTexts()
    {
        var texts = new List<string>();
        if (!IsStored(Path))
            return texts;
        var reader = new Utf8JsonReader(Content, json);
        try
        {
            while (reader.Read())
            {
                if (reader.TokenType == JsonTokenType.String)
                    texts.Add(reader.GetString()!);
            }
        }
        catch (JsonException e)
        {
            throw new InvalidDataException($"{Path}, line {e.LineNumber + 1}: {e.Sentence()}");
        }
        catch (InvalidOperationException)
        {
            int line = Content.AsSpan(0, (int)reader.TokenStartIndex).Count((byte)'\n') + 1;
            throw new InvalidDataException($"{Path}, line {line}: The text is not in UTF-8.");
        }
        return texts;
    }
}
