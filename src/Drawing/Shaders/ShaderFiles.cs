using System.Runtime.CompilerServices;
using System.Text;

namespace Engine.Rendering;

/// <summary>Loads the source files of shaders from the assets.</summary>
static class ShaderFiles
{
    const string ShaderDirectory = "shaders/";
    const string IncludeDirectory = "shaders/include/";

    // Cached lines of included files, because many shaders include the same files.
    static readonly ConditionalWeakTable<TextAsset, SourceLine[]> includedLines = [];

    public static string GetPath(string name, string extension) => ShaderDirectory + name + extension;

    /// <summary>Returns the name of a shader, which is its path in the shader directory without the extension.</summary>
    public static string GetName(string path) =>
        Path.ChangeExtension(
            path.StartsWith(ShaderDirectory, StringComparison.Ordinal) ? path[ShaderDirectory.Length..] : path,
            null
        );

    /// <summary>Loads an included file, either from the include directory or relative to the shader directory.</summary>
    public static IEnumerable<SourceLine> LoadInclude(SourceLine line, string name, out string path)
    {
        foreach (string directory in (ReadOnlySpan<string>)[IncludeDirectory, ShaderDirectory])
        {
            path = directory + name;
            if (Resources.LoadAt(path, typeof(TextAsset)) is TextAsset file)
            {
                string includePath = path;
                return includedLines.GetValue(file, file => [.. SplitLines(includePath, file.text)]);
            }
        }
        throw line.Error($"The file \"{name}\" does not exist.");
    }

    public static IEnumerable<SourceLine> SplitLines(string path, ReadOnlyMemory<byte> content) =>
        SplitLines(path, Encoding.UTF8.GetString(content.Span));

    public static IEnumerable<SourceLine> SplitLines(string path, string text) =>
        text.TrimStart('\uFEFF').Split('\n').Select((line, i) => new SourceLine(path, i + 1, line.TrimEnd('\r')));
}
