namespace Engine.Rendering;

/// <summary>
/// The keywords that a shader reacts to: those that make programs of their own, and the switches that programs read while
/// they run. Sets of them are bit masks in the order of declaration.
/// </summary>
sealed class KeywordList
{
    readonly List<int> keywords = [];
    readonly List<int> switches = [];
    readonly HashSet<int> constants = [];
    int seenVersion = -1;

    /// <summary>
    /// Drawing with the processor computes both sides of every branch. There switches make programs of their own, in which
    /// they are constants, as keywords do.
    /// </summary>
    public static bool FoldsSwitches { get; set; }

    public IReadOnlyList<int> Keywords => keywords;
    public IReadOnlyList<int> Switches => switches;

    /// <summary>The global keywords that are on.</summary>
    public KeywordMask Global
    {
        get
        {
            if (seenVersion != Globals.Keywords.Version)
            {
                field = Mask(Globals.Keywords);
                seenVersion = Globals.Keywords.Version;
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
        constants.UnionWith(names.Select(KeywordSet.Id));
    }

    /// <summary>What a program is told about a keyword: switches are true or false in it, others defined or not.</summary>
    public string Definition(int keyword, bool isOn) =>
        constants.Contains(keyword) ? $"#define {KeywordSet.Name(keyword)} {(isOn ? "true" : "false")}\n"
        : isOn ? $"#define {KeywordSet.Name(keyword)} 1\n"
        : "";

    public KeywordMask Mask(KeywordSet on)
    {
        KeywordMask mask = default;
        for (int i = 0; i < keywords.Count; i++)
            if (on[keywords[i]])
                mask.Variant |= 1ul << i;
        for (int i = 0; i < switches.Count; i++)
            if (on[switches[i]])
                mask.Switches |= 1u << i;
        return mask;
    }

    /// <summary>A single keyword, which the shader may not know.</summary>
    public KeywordMask Mask(int keyword)
    {
        int bit = keywords.IndexOf(keyword);
        int switchBit = switches.IndexOf(keyword);
        return new(bit < 0 ? 0ul : 1ul << bit, switchBit < 0 ? 0u : 1u << switchBit);
    }

    static void Add(SourceLine line, List<int> list, string[] names, int most)
    {
        foreach (string name in names)
            if (!list.Contains(KeywordSet.Id(name)))
                list.Add(KeywordSet.Id(name));
        if (list.Count > most)
            throw line.Fault($"a shader has at most {most} of these");
    }
}

/// <summary>Which of a shader's keywords and switches are on.</summary>
record struct KeywordMask(ulong Variant, uint Switches)
{
    public static KeywordMask operator |(KeywordMask a, KeywordMask b) => new(a.Variant | b.Variant, a.Switches | b.Switches);
}
