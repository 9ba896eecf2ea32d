namespace Engine.UI;

/// <summary>
/// The fonts that are searched for characters that the font of a label does not contain. The setting "text.fonts" contains the
/// paths of their files.
/// </summary>
static class CommonFonts
{
    const string Folder = "/usr/share/fonts";

    static readonly string[] usual = [Folder + "/truetype/wqy/wqy-microhei.ttc", Folder + "/truetype/dejavu/DejaVuSans.ttf"];

    public static List<Typeface> All => field ??= Open();

    /// <summary>
    /// Gets whether the font with the Chinese characters is missing. This is logged once, so single characters are not reported.
    /// </summary>
    public static bool LacksChinese { get; private set; }

    static List<Typeface> Open()
    {
        var found = new List<Typeface>();
        foreach (string file in Settings.Get("text.fonts", usual))
            if (Typeface.Open(file) is { } typeface)
                found.Add(typeface);
            else
                Report(file);
        if (found.Count == 0 && AnyOfTheMachine() is { } any)
            found.Add(any);
        return found;
    }

    static void Report(string file)
    {
        LacksChinese |= file == usual[0];
        string help = file == usual[0] ? ". Chinese texts may have gaps. Install the Debian package fonts-wqy-microhei." : "";
        Debug.LogWarning($"Cannot load font {file}: the file is missing or invalid{help}");
    }

    static Typeface? AnyOfTheMachine() =>
        Directory.Exists(Folder)
            ? Directory
                .EnumerateFiles(Folder, "*.?t?", SearchOption.AllDirectories)
                .Order(StringComparer.Ordinal)
                .Select(Typeface.Open)
                .FirstOrDefault(typeface => typeface is not null)
            : null;
}
