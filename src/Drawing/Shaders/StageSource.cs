using System.Text;
using System.Text.RegularExpressions;

namespace Engine.Rendering;

/// <summary>
/// The GLSL source of one shader stage, including the files that it includes. Each file is included only once. #line directives
/// allow mapping compiler errors to files and lines.
/// </summary>
sealed partial class StageSource
{
    // GLSL has separate file numbers, but some compilers always report file 0. The file is therefore encoded in the line number.
    const int LinesPerFile = 100_000;

    readonly StringBuilder text = new();
    readonly List<string> files = [];
    readonly HashSet<string> includedFiles = [];
    readonly List<IEnumerable<SourceLine>> sources = [];
    SourceLine lastLine;
    ulong? relevantKeywords;

    /// <summary>
    /// Gets whether the stage reads the instance index, so instances must not be split into several draws. The value is valid
    /// after a call of <see cref="GetRelevantKeywords"/>.
    /// </summary>
    public bool ReadsInstanceIndex { get; private set; }

    public override string ToString() => text.ToString();

    /// <summary>Returns a mask of the shader's keywords that affect the stage.</summary>
    public ulong GetRelevantKeywords(KeywordList keywords)
    {
        if (relevantKeywords is { } cachedMask)
            return cachedMask;
        var identifiers = new UsedIdentifiers(sources);
        ulong mask = 0;
        for (int i = 0; i < keywords.Keywords.Count; i++)
            if (identifiers.Contains(KeywordSet.GetName(keywords.Keywords[i])))
                mask |= 1ul << i;
        relevantKeywords = mask;
        ReadsInstanceIndex = identifiers.Contains("gl_InstanceID");
        return mask;
    }

    public void Add(IEnumerable<SourceLine> source)
    {
        sources.Add(source);
        foreach (SourceLine line in source)
        {
            Match include = line.Text.Contains('#') ? IncludePattern().Match(line.Text) : Match.Empty;
            if (!include.Success)
            {
                Append(line);
                continue;
            }
            var lines = ShaderFiles.LoadInclude(line, include.Groups[1].Value, out string path);
            if (includedFiles.Add(path))
                Add(lines);
        }
    }

    /// <summary>Replaces the line numbers in a compiler log with file names and lines.</summary>
    public string MapLocations(string log) =>
        LocationPattern()
            .Replace(
                log.Trim('\0', '\n'),
                location =>
                    int.TryParse(location.Groups[1].Value, out int line) && line / LinesPerFile < files.Count
                        ? $"{files[line / LinesPerFile]}({line % LinesPerFile}): "
                        : location.Value
            );

    void Append(SourceLine line)
    {
        if (line.File != lastLine.File || line.Number != lastLine.Number + 1)
        {
            int file = files.IndexOf(line.File);
            if (file < 0)
            {
                file = files.Count;
                files.Add(line.File);
            }
            text.Append("#line ").Append(file * LinesPerFile + line.Number).Append('\n');
        }
        text.Append(line.Text).Append('\n');
        lastLine = line;
    }

    [GeneratedRegex("""^\s*#include\s+"([^"]+)"\s*$""")]
    private static partial Regex IncludePattern();

    // "0:12(5): error", "0(12) : error", "ERROR: 0:12: "
    [GeneratedRegex(@"^(?:(?:ERROR|WARNING): )?\d+[:(](\d+)\)?(?:\(\d+\))?\s*:\s*", RegexOptions.Multiline)]
    private static partial Regex LocationPattern();
}
