namespace Engine.UI;

/// <summary>
/// The fonts that are asked for a letter one after the other when a label's own does not have it. The setting "text.fonts" names their
/// files.
/// </summary>
static class CommonFonts
{
    const string Folder = "/usr/share/fonts";

    static readonly string[] usual = [Folder + "/truetype/wqy/wqy-microhei.ttc", Folder + "/truetype/dejavu/DejaVuSans.ttf"];

    public static List<Typeface> All => field ??= Open();

    /// <summary>The font with the Chinese letters is not there. The log tells of it, and need not tell of every letter.</summary>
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
        string help = file == usual[0] ? ", so Chinese texts may have gaps: Debian's package fonts-wqy-microhei brings it" : "";
        Debug.LogWarning($"{file} is missing or no font{help}");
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
