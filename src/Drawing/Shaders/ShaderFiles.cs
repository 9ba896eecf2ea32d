using System.Runtime.CompilerServices;
using System.Text;

namespace Engine.Rendering;

/// <summary>Loads the source files of shaders from the assets.</summary>
static class ShaderFiles
{
    const string Folder = "shaders/";
    const string Includes = "shaders/include/";

    // Cached lines of included files, because many shaders include the same files.
    static readonly ConditionalWeakTable<TextAsset, SourceLine[]> read = [];

    /// <summary>Returns the path of a shader file.</summary>
    public static string PathOf(string name, string ending) => Folder + name + ending;

    /// <summary>Returns the name of a shader, which is its path in the shader directory without the extension.</summary>
    public static string NameOf(string path) =>
        Path.ChangeExtension(path.StartsWith(Folder, StringComparison.Ordinal) ? path[Folder.Length..] : path, null);

    /// <summary>Loads an included file, either from the include directory or relative to the shader directory.</summary>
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
        throw line.Fault($"The file \"{name}\" does not exist.");
    }

    public static IEnumerable<SourceLine> Lines(string path, ReadOnlyMemory<byte> content) =>
        Lines(path, Encoding.UTF8.GetString(content.Span));

    public static IEnumerable<SourceLine> Lines(string path, string text) =>
        text.TrimStart('\uFEFF').Split('\n').Select((line, i) => new SourceLine(path, i + 1, line.TrimEnd('\r')));
}
