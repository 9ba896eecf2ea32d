using System.Runtime.CompilerServices;
using System.Text;

namespace Engine.Rendering;

/// <summary>The texts that shaders are made of, wherever assets come from.</summary>
static class ShaderFiles
{
    const string Folder = "shaders/";
    const string Includes = "shaders/include/";

    // Many shaders include the same files.
    static readonly ConditionalWeakTable<TextAsset, SourceLine[]> read = [];

    /// <summary>The path of a shader with this name and ending.</summary>
    public static string PathOf(string name, string ending) => Folder + name + ending;

    /// <summary>Shaders are named by their place in the shader folder, without the ending.</summary>
    public static string NameOf(string path) =>
        Path.ChangeExtension(path.StartsWith(Folder, StringComparison.Ordinal) ? path[Folder.Length..] : path, null);

    /// <summary>The file that an include line means: one of the shared ones, or one by its place in the shader folder.</summary>
    public static IEnumerable<SourceLine> Include(SourceLine line, string name, out string path)
    {
        foreach (string folder in (ReadOnlySpan<string>)[Includes, Folder])
        {
            path = folder + name;
            if (Resources.LoadAt(path, typeof(TextAsset)) is TextAsset file)
            {
                string place = path;
                return read.GetValue(file, file => [.. Lines(place, file.text)]);
            }
        }
        throw line.Fault($"there is no file \"{name}\"");
    }

    public static IEnumerable<SourceLine> Lines(string path, ReadOnlyMemory<byte> content) =>
        Lines(path, Encoding.UTF8.GetString(content.Span));

    public static IEnumerable<SourceLine> Lines(string path, string text) =>
        text.TrimStart('\uFEFF').Split('\n').Select((line, i) => new SourceLine(path, i + 1, line.TrimEnd('\r')));
}
