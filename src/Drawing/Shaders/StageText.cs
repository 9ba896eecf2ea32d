using System.Text;
using System.Text.RegularExpressions;

namespace Engine.Rendering;

/// <summary>
/// The GLSL of one stage, put together from the shader's lines and what they include. Each file counts once a stage, and
/// the compiler is told where lines come from, so that its complaints can be turned back into file and line.
/// </summary>
sealed partial class StageText
{
    // The language has a number for the file beside that of the line, but some compilers always report file 0.
    const int LinesPerFile = 100_000;

    readonly StringBuilder text = new();
    readonly List<string> files = [];
    readonly HashSet<string> included = [];
    readonly List<IEnumerable<SourceLine>> texts = [];
    SourceLine last;
    ulong? relevant;

    /// <summary>
    /// The stage looks which instance of a draw it is at work on, so the draw has to be one. <see cref="Relevant"/> finds it out.
    /// </summary>
    public bool CountsInstances { get; private set; }

    public override string ToString() => text.ToString();

    /// <summary>Those of the shader's keywords that make a difference to the stage.</summary>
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

    /// <summary>The compiler's log with file names in place of its numbers.</summary>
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
