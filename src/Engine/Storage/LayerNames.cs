using System.Text.Json;

namespace Engine;

/// <summary>The names of the layers by index, from a file in the client's content.</summary>
static class LayerNames
{
    const string FileName = "layers.json";

    internal static string[] All { get; } = Load();

    static string[] Load()
    {
        var options = new JsonSerializerOptions { ReadCommentHandling = JsonCommentHandling.Skip, AllowTrailingCommas = true };
        var names = JsonSerializer.Deserialize<string[]>(
            Resources.LoadText(FileName) ?? throw new FileNotFoundException($"The content does not contain {FileName}."),
            options
        )!;
        return names.Length <= 32 ? names : throw new InvalidDataException($"{FileName} names more than 32 layers");
    }
}
