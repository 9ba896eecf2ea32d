using System.Globalization;

namespace Engine.Rendering;

/// <summary>
/// Records which shader programs the game uses, so that later runs compile them when the shader is loaded, not when the first
/// object becomes visible. Programs that were not used for <see cref="MaxUnusedRuns"/> runs are removed. The first line of the
/// file is the number of the run; each other line contains the last run in which a program was used, the shader, the pass and
/// the keywords.
/// </summary>
static class ShaderVariants
{
    const int MaxUnusedRuns = 10;

    /// <summary>The number of runs after which the entry of a program in use is written again.</summary>
    const int RewriteInterval = MaxUnusedRuns / 2;

    static readonly Dictionary<string, int> lastRuns = [];
    static string? file;
    static int currentRun;

    /// <summary>Reads the entries of earlier runs from a directory and writes new entries there.</summary>
    public static void SetDirectory(string? directory)
    {
        lastRuns.Clear();
        currentRun = 1;
        file = directory is null ? null : Path.Combine(directory, "variants");
        if (file is null)
            return;
        Write(() =>
        {
            if (File.Exists(file))
                Read(File.ReadAllLines(file));
            var lines = lastRuns.Select(entry => FormatLine(entry.Value, entry.Key));
            File.WriteAllLines(file, [currentRun.ToString(CultureInfo.InvariantCulture), .. lines]);
        });
    }

    /// <summary>Compiles the programs of a shader that earlier runs have used.</summary>
    public static void Prepare(Shader shader)
    {
        string start = shader.name + "|";
        foreach (string key in lastRuns.Keys.Where(line => line.StartsWith(start, StringComparison.Ordinal)))
        {
            string[] words = key.Split('|');
            if (Array.Find(shader.Passes, pass => pass.Name == words[1]) is not { } pass)
                continue;
            ulong variant = 0;
            for (int i = 0; i < shader.Keywords.Keywords.Count; i++)
                if (words[2..].Contains(KeywordSet.GetName(shader.Keywords.Keywords[i])))
                    variant |= 1ul << i;
            pass.Prepare(variant);
        }
    }

    /// <summary>Adds a program to the file, so that later runs compile it when the shader is loaded.</summary>
    public static void RecordUse(Shader shader, ShaderPass pass, ulong variant)
    {
        if (file is null)
            return;
        var words = shader.Keywords.Keywords.Where((_, i) => (variant >> i & 1) != 0).Select(KeywordSet.GetName);
        string key = string.Join('|', [shader.name, pass.Name, .. words]);
        if (lastRuns.TryGetValue(key, out int last) && currentRun - last < RewriteInterval)
            return;
        lastRuns[key] = currentRun;
        Write(() => File.AppendAllLines(file, [FormatLine(currentRun, key)]));
    }

    static void Read(string[] lines)
    {
        if (lines.Length > 0 && int.TryParse(lines[0], CultureInfo.InvariantCulture, out int lastRun))
            currentRun = lastRun + 1;
        foreach (string line in lines)
        {
            int end = line.IndexOf('|');
            if (
                end > 0
                && int.TryParse(line.AsSpan(0, end), CultureInfo.InvariantCulture, out int last)
                && currentRun - last <= MaxUnusedRuns
            )
                lastRuns[line[(end + 1)..]] = last;
        }
    }

    static string FormatLine(int lastRun, string key) => string.Create(CultureInfo.InvariantCulture, $"{lastRun}|{key}");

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
