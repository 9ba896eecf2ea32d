namespace Engine.Rendering;

/// <summary>
/// Which programs the game has needed so far, kept between runs: they are made when their shader is loaded, not when the
/// first object comes into view. A line of the file is shader, pass and keywords.
/// </summary>
static class ShaderVariants
{
    static readonly HashSet<string> known = [];
    static string? file;

    /// <summary>Reads what earlier runs have noted in the folder, and notes there from now on.</summary>
    public static void Use(string? folder)
    {
        known.Clear();
        file = folder is null ? null : Path.Combine(folder, "variants");
        if (File.Exists(file))
            known.UnionWith(File.ReadLines(file));
    }

    public static void Prepare(Shader shader)
    {
        string start = shader.name + "|";
        foreach (string[] words in known.Where(line => line.StartsWith(start, StringComparison.Ordinal)).Select(Parts).ToArray())
        {
            if (Array.Find(shader.Passes, pass => pass.Name == words[1]) is not { } pass)
                continue;
            ulong variant = 0;
            for (int i = 0; i < shader.Keywords.Keywords.Count; i++)
                if (words[2..].Contains(KeywordSet.Name(shader.Keywords.Keywords[i])))
                    variant |= 1ul << i;
            pass.Program(variant);
        }
    }

    public static void Note(Shader shader, ShaderPass pass, ulong variant)
    {
        if (file is null)
            return;
        var words = shader.Keywords.Keywords.Where((_, i) => (variant >> i & 1) != 0).Select(KeywordSet.Name);
        string line = string.Join('|', [shader.name, pass.Name, .. words]);
        if (!known.Add(line))
            return;
        try
        {
            File.AppendAllLines(file, [line]);
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            Debug.LogWarning($"needed shaders cannot be noted in {file}: {e.Message}");
            file = null;
        }
    }

    static string[] Parts(string line) => line.Split('|');
}
