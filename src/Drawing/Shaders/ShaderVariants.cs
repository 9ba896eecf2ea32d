using System.Globalization;

namespace Engine.Rendering;

/// <summary>
/// Records which shader programs the game uses, so that later runs compile them when the shader is loaded, not when the first
/// object becomes visible. Programs that were not used for <see cref="KeptRuns"/> runs are removed. The first line of the file is
/// the number of the run; each other line contains the last run in which a program was used, the shader, the pass and the
/// keywords.
/// </summary>
static class ShaderVariants
{
    const int KeptRuns = 10;

    /// <summary>The number of runs after which the entry of a program in use is written again.</summary>
    const int FreshRuns = KeptRuns / 2;

    static readonly Dictionary<string, int> lastRuns = [];
    static string? file;
    static int run;

    /// <summary>Reads the entries of earlier runs from a directory and writes new entries there.</summary>
    public static void Use(string? folder)
    {
        lastRuns.Clear();
        run = 1;
        file = folder is null ? null : Path.Combine(folder, "variants");
        if (file is null)
            return;
        Write(() =>
        {
            if (File.Exists(file))
                Read(File.ReadAllLines(file));
            var lines = lastRuns.Select(known => Line(known.Value, known.Key));
            File.WriteAllLines(file, [run.ToString(CultureInfo.InvariantCulture), .. lines]);
        });
    }

    /// <summary>Compiles the programs of a shader that earlier runs have used.</summary>
    public static void Prepare(Shader shader)
    {
        string start = shader.name + "|";
        foreach (string known in lastRuns.Keys.Where(line => line.StartsWith(start, StringComparison.Ordinal)))
        {
            string[] words = known.Split('|');
            if (Array.Find(shader.Passes, pass => pass.Name == words[1]) is not { } pass)
                continue;
            ulong variant = 0;
            for (int i = 0; i < shader.Keywords.Keywords.Count; i++)
                if (words[2..].Contains(KeywordSet.Name(shader.Keywords.Keywords[i])))
                    variant |= 1ul << i;
            pass.Prepare(variant);
        }
    }

    /// <summary>Records that a program is in use.</summary>
    public static void Note(Shader shader, ShaderPass pass, ulong variant)
    {
        if (file is null)
            return;
        var words = shader.Keywords.Keywords.Where((_, i) => (variant >> i & 1) != 0).Select(KeywordSet.Name);
        string known = string.Join('|', [shader.name, pass.Name, .. words]);
        if (lastRuns.TryGetValue(known, out int last) && run - last < FreshRuns)
            return;
        lastRuns[known] = run;
        Write(() => File.AppendAllLines(file, [Line(run, known)]));
    }

    static void Read(string[] lines)
    {
        if (lines.Length > 0 && int.TryParse(lines[0], CultureInfo.InvariantCulture, out int lastRun))
            run = lastRun + 1;
        foreach (string line in lines)
        {
            int end = line.IndexOf('|');
            if (
                end > 0
                && int.TryParse(line.AsSpan(0, end), CultureInfo.InvariantCulture, out int last)
                && run - last <= KeptRuns
            )
                lastRuns[line[(end + 1)..]] = last;
        }
    }

    static string Line(int lastRun, string known) => string.Create(CultureInfo.InvariantCulture, $"{lastRun}|{known}");

    static void Write(Action write)
    {
        try
        {
            write();
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            Debug.LogWarning($"Cannot write the list of used shaders to {file}: {e.Message}");
            file = null;
        }
    }
}
