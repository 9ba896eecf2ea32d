using System.Text;
using System.Text.RegularExpressions;

namespace Engine.Rendering;

/// <summary>
/// The GLSL source of one shader stage, including the files that it includes. Each file is included only once. #line directives
/// allow mapping compiler errors to files and lines.
/// </summary>
sealed partial class StageText
{
    // GLSL has separate file numbers, but some compilers always report file 0. The file is therefore encoded in the line number.
    const int LinesPerFile = 100_000;

    readonly StringBuilder text = new();
    readonly List<string> files = [];
    readonly HashSet<string> included = [];
    readonly List<IEnumerable<SourceLine>> texts = [];
    SourceLine last;
    ulong? relevant;

    /// <summary>
    /// Gets whether the stage reads the instance index, so instances must not be split into several draws. The value is valid
    /// after a call of <see cref="Relevant"/>.
    /// </summary>
    public bool CountsInstances { get; private set; }

    public override string ToString() => text.ToString();

    /// <summary>Returns a mask of the shader's keywords that affect the stage.</summary>
    public ulong Relevant(KeywordList keywords)
    {
        if (relevant is { } known)
            return known;
        var words = new StageWords(texts);
        ulong found = 0;
        for (int i = 0; i < keywords.Keywords.Count; i++)
            if (words.Contains(KeywordSet.Name(keywords.Keywords[i])))
                found |= 1ul << i;
        relevant = found;
        CountsInstances = words.Contains("gl_InstanceID");
        return found;
    }

    public void Add(IEnumerable<SourceLine> source)
    {
        texts.Add(source);
        foreach (SourceLine line in source)
        {
            Match include = line.Text.Contains('#') ? Include().Match(line.Text) : Match.Empty;
            if (!include.Success)
            {
                Append(line);
                continue;
            }
            var lines = ShaderFiles.Include(line, include.Groups[1].Value, out string path);
            if (included.Add(path))
                Add(lines);
        }
    }

    /// <summary>Replaces the line numbers in a compiler log with file names and lines.</summary>
    public string Explain(string log) =>
        Place()
            .Replace(
                log.Trim('\0', '\n'),
                place =>
                    int.TryParse(place.Groups[1].Value, out int line) && line / LinesPerFile < files.Count
                        ? $"{files[line / LinesPerFile]}({line % LinesPerFile}): "
                        : place.Value
            );

    void Append(SourceLine line)
    {
        if (line.File != last.File || line.Number != last.Number + 1)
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
        last = line;
    }

    [GeneratedRegex("""^\s*#include\s+"([^"]+)"\s*$""")]
    private static partial Regex Include();

    // "0:12(5): error", "0(12) : error", "ERROR: 0:12: "
    [GeneratedRegex(@"^(?:(?:ERROR|WARNING): )?\d+[:(](\d+)\)?(?:\(\d+\))?\s*:\s*", RegexOptions.Multiline)]
    private static partial Regex Place();
}
