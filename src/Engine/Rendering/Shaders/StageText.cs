using System.Text;
using System.Text.RegularExpressions;

namespace Engine.Rendering;

/// <summary>
/// The GLSL of one stage, put together from the shader's lines and what they include. Each file counts once a stage, and
/// the compiler is told where lines come from, so that its complaints can be turned back into file and line.
/// </summary>
sealed partial class StageText
{
    readonly StringBuilder text = new();
    readonly List<string> files = [];
    readonly HashSet<string> included = [];
    SourceLine last;

    public override string ToString() => text.ToString();

    public void Add(IEnumerable<SourceLine> lines)
    {
        foreach (var line in lines)
        {
            var include = Include().Match(line.Text);
            if (!include.Success)
            {
                Append(line);
                continue;
            }
            string file = ShaderFiles.Find(include.Groups[1].Value);
            if (ShaderFiles.Read(file) is null)
                throw line.Fault($"there is no file \"{include.Groups[1].Value}\"");
            if (included.Add(file))
                Add(SourceLine.Read(file));
        }
    }

    /// <summary>The compiler's log with file names in place of its numbers.</summary>
    public string Explain(string log) =>
        Place()
            .Replace(
                log.Trim('\0', '\n'),
                place =>
                    int.TryParse(place.Groups[1].Value, out int file) && file < files.Count
                        ? $"{files[file]}({place.Groups[2].Value}): "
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
            text.Append("#line ").Append(line.Number).Append(' ').Append(file).Append('\n');
        }
        text.Append(line.Text).Append('\n');
        last = line;
    }

    [GeneratedRegex("""^\s*#include\s+"([^"]+)"\s*$""")]
    private static partial Regex Include();

    // "0:12(5): error", "0(12) : error", "ERROR: 0:12: "
    [GeneratedRegex(@"^(?:(?:ERROR|WARNING): )?(\d+)(?::|\()(\d+)\)?(?:\(\d+\))?\s*:\s*", RegexOptions.Multiline)]
    private static partial Regex Place();
}
