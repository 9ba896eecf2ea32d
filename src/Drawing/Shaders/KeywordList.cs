namespace Engine.Rendering;

/// <summary>
/// The keywords that a shader declares: those that select a compiled variant, and switches that programs evaluate at run time.
/// Sets of keywords are bit masks in the order of declaration.
/// </summary>
sealed class KeywordList
{
    readonly List<int> keywords = [];
    readonly List<int> switches = [];
    readonly HashSet<int> constantSwitches = [];
    int globalVersion = -1;

    /// <summary>
    /// Gets or sets whether switches select compiled variants, like the other keywords, instead of being evaluated at run time.
    /// With software rendering, shaders would otherwise calculate both sides of every branch.
    /// </summary>
    public static bool FoldsSwitches { get; set; }

    public IReadOnlyList<int> Keywords => keywords;
    public IReadOnlyList<int> Switches => switches;

    /// <summary>Gets the mask of the shader's keywords that are enabled globally.</summary>
    public KeywordMask Global
    {
        get
        {
            if (globalVersion != Globals.Keywords.Version)
            {
                field = GetMask(Globals.Keywords);
                globalVersion = Globals.Keywords.Version;
            }
            return field;
        }
    }

    public void AddKeywords(SourceLine line, string[] names) => Add(line, keywords, names, 64);

    public void AddSwitches(SourceLine line, string[] names)
    {
        if (!FoldsSwitches)
        {
            Add(line, switches, names, 32);
            return;
        }
        AddKeywords(line, names);
        constantSwitches.UnionWith(names.Select(KeywordSet.GetId));
    }

    /// <summary>
    /// Returns the GLSL definition for a keyword. Switches are defined as true or false; other keywords are only defined if they
    /// are enabled.
    /// </summary>
    public string GetDefinition(int keyword, bool isEnabled) =>
        constantSwitches.Contains(keyword) ? $"#define {KeywordSet.GetName(keyword)} {(isEnabled ? "true" : "false")}\n"
        : isEnabled ? $"#define {KeywordSet.GetName(keyword)} 1\n"
        : "";

    public KeywordMask GetMask(KeywordSet enabledKeywords)
    {
        KeywordMask mask = default;
        for (int i = 0; i < keywords.Count; i++)
            if (enabledKeywords[keywords[i]])
                mask.Variant |= 1ul << i;
        for (int i = 0; i < switches.Count; i++)
            if (enabledKeywords[switches[i]])
                mask.Switches |= 1u << i;
        return mask;
    }

    /// <summary>Returns the mask of a single keyword, which is empty if the shader does not declare it.</summary>
    public KeywordMask GetMask(int keyword)
    {
        int bit = keywords.IndexOf(keyword);
        int switchBit = switches.IndexOf(keyword);
        return new(bit < 0 ? 0ul : 1ul << bit, switchBit < 0 ? 0u : 1u << switchBit);
    }

    static void Add(SourceLine line, List<int> list, string[] names, int maxCount)
    {
        foreach (string name in names)
            if (!list.Contains(KeywordSet.GetId(name)))
                list.Add(KeywordSet.GetId(name));
        if (list.Count > maxCount)
            throw line.Error($"A shader can declare at most {maxCount} keywords of this type.");
    }
}

/// <summary>The keywords and switches of a shader that are enabled.</summary>
record struct KeywordMask(ulong Variant, uint Switches)
{
    public static KeywordMask operator |(KeywordMask a, KeywordMask b) => new(a.Variant | b.Variant, a.Switches | b.Switches);
}
