namespace Engine.Rendering;

/// <summary>
/// Splits a shader file into directives, which start with "@", and lines of GLSL. An "@include" is replaced with the lines and
/// directives of the included file.
/// </summary>
static class Directives
{
    /// <param name="Directive">The word after the "@", or null for a line of GLSL.</param>
    public readonly record struct Item(SourceLine Line, string? Directive, string Arguments)
    {
        public string[] GetArgumentWords =>
            Arguments.Split(' ', StringSplitOptions.RemoveEmptyEntries | StringSplitOptions.TrimEntries);
    }

    public static IEnumerable<Item> Read(IEnumerable<SourceLine> lines) => Read(lines, []);

    /// <param name="files">The paths of the files that led to these lines, to detect circular includes.</param>
    static IEnumerable<Item> Read(IEnumerable<SourceLine> lines, string[] files)
    {
        foreach (SourceLine line in lines)
        {
            string text = line.Text.TrimStart();
            if (!text.StartsWith('@'))
            {
                yield return new(line, null, "");
                continue;
            }
            int comment = text.IndexOf("//", StringComparison.Ordinal);
            if (comment >= 0)
                text = text[..comment];
            int end = text.IndexOf(' ');
            string directive = end < 0 ? text[1..].TrimEnd() : text[1..end];
            string rest = end < 0 ? "" : text[end..].Trim();
            if (directive != "include")
            {
                yield return new(line, directive, rest);
                continue;
            }
            var included = ShaderFiles.LoadInclude(line, rest.Trim('"'), out string path);
            if (files.Contains(path))
                throw line.Error($"\"{path}\" includes itself.");
            foreach (Item item in Read(included, [.. files, path]))
                yield return item;
        }
    }
}
