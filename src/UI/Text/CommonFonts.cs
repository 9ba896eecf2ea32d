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

    /// <summary>The first font is not there. The log tells of it, and need not tell of every letter.</summary>
    public static bool LacksFirst { get; private set; }

    static List<Typeface> Open()
    {
        string[] files = Settings.Get("text.fonts", usual);
        var found = new List<Typeface>();
        foreach (string file in files)
            if (Typeface.Open(file) is { } typeface)
                found.Add(typeface);
        LacksFirst = files.Length > 0 && !File.Exists(files[0]);
        if (LacksFirst)
            Debug.LogWarning(
                $"{files[0]} is missing, so Chinese texts may have gaps: Debian's package fonts-wqy-microhei brings it"
            );
        if (found.Count == 0 && AnyOfTheMachine() is { } any)
            found.Add(any);
        return found;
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
