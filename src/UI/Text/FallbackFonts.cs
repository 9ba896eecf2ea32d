namespace Engine.UI;

/// <summary>
/// The fonts that are searched for characters that the font of a label does not contain. The setting "text.fonts" contains the
/// paths of their files.
/// </summary>
static class FallbackFonts
{
    const string FontDirectory = "/usr/share/fonts";

    static readonly string[] defaultFiles =
    [
        FontDirectory + "/truetype/wqy/wqy-microhei.ttc",
        FontDirectory + "/truetype/dejavu/DejaVuSans.ttf",
    ];

    public static List<Typeface> All => field ??= LoadAll();

    /// <summary>
    /// Gets whether the font with the Chinese characters is missing. This is logged once, so single characters are not reported.
    /// </summary>
    public static bool LacksChinese { get; private set; }

    static List<Typeface> LoadAll()
    {
        var typefaces = new List<Typeface>();
        foreach (string file in Settings.Get("text.fonts", defaultFiles))
            if (Typeface.Open(file) is { } typeface)
                typefaces.Add(typeface);
            else
                ReportMissing(file);
        if (typefaces.Count == 0 && FindAnyInstalled() is { } installedTypeface)
            typefaces.Add(installedTypeface);
        return typefaces;
    }

    static void ReportMissing(string file)
    {
        LacksChinese |= file == defaultFiles[0];
        string hint =
            file == defaultFiles[0] ? ". Chinese texts may have gaps. Install the Debian package fonts-wqy-microhei." : "";
        Debug.LogWarning($"Cannot load font {file}: the file is missing or invalid{hint}");
    }

    static Typeface? FindAnyInstalled() =>
        Directory.Exists(FontDirectory)
            ? Directory
                .EnumerateFiles(FontDirectory, "*.?t?", SearchOption.AllDirectories)
                .Order(StringComparer.Ordinal)
                .Select(Typeface.Open)
                .FirstOrDefault(typeface => typeface is not null)
            : null;
}
