namespace Engine.UI;

/// <summary>
/// A texture with the glyphs of all visible texts. It grows as needed. When it is large, pages whose glyphs no text uses any more
/// are cleared and reused.
/// </summary>
static class GlyphAtlas
{
    const int PagesPerRow = 4;

    /// <summary>
    /// The number of pages up to which the atlas grows without clearing unused pages, because their glyphs may be needed again.
    /// </summary>
    const int PreferredPages = 16;

    /// <summary>The maximum number of pages. Each label stores the pages that it uses as bits of a 64-bit number.</summary>
    const int MaxPages = 64;

    /// <summary>
    /// The maximum number of new glyphs per frame. Drawing a glyph takes up to 0.05 ms, so a text with thousands of new
    /// characters is drawn over several frames.
    /// </summary>
    const int MaxNewGlyphsPerFrame = 1000;

    static readonly Dictionary<GlyphKey, Glyph> glyphs = [];
    static readonly List<AtlasPage> pages = [];
    static readonly HashSet<Label> labels = [];
    static readonly List<Label> waitingLabels = [];
    static int newGlyphCount;
    static bool isRegistered;
    static bool isFullReported;

    /// <summary>Whether there was no space for the last glyph. Further glyphs would not fit either.</summary>
    static bool isFull;

    public static Texture2D Texture { get; private set; } = CreateTexture(rows: 1);

    public static Vector2 TexelSize => new(1f / Texture.width, 1f / Texture.height);

    /// <summary>
    /// Gets or sets the pages of all glyphs that were requested since the value was last set to 0, one bit for each page.
    /// </summary>
    public static ulong RequestedPages { get; set; }

    public static void AddLabel(Label label)
    {
        labels.Add(label);
        if (isRegistered)
            return;
        isRegistered = true;
        Frame.UILayout.Add(BeginFrame);
    }

    public static void RemoveLabel(Label label) => labels.Remove(label);

    /// <summary>Gets the position of a glyph. Returns false if the glyph will not be available before the next frame.</summary>
    public static bool TryFind(Typeface typeface, GlyphKey key, out Glyph glyph)
    {
        if (!glyphs.TryGetValue(key, out glyph))
        {
            if (newGlyphCount >= MaxNewGlyphsPerFrame)
                return isFull;
            newGlyphCount++;
            glyph = AddGlyph(typeface, key);
        }
        if (glyph.Width > 0)
            RequestedPages |= 1ul << glyph.Page;
        return true;
    }

    /// <summary>Rebuilds the mesh of a label in the next frame, when more glyphs can be drawn.</summary>
    public static void RebuildNextFrame(Label label) => waitingLabels.Add(label);

    static void BeginFrame()
    {
        newGlyphCount = 0;
        foreach (Label label in labels)
            label.UpdateGlyphScale();
        foreach (Label label in waitingLabels)
            label.SetVerticesDirty();
        waitingLabels.Clear();
    }

    static Glyph AddGlyph(Typeface typeface, GlyphKey key)
    {
        RectInt area = GlyphPainter.Paint(typeface, key, out ReadOnlySpan<byte> rows);
        // Some glyphs are as wide as many characters and may not fit into a page.
        if (area.width == 0 || Math.Max(area.width, area.height) > AtlasPage.Size)
            return glyphs[key] = default;
        var position = ReserveArea(area.width, area.height);
        isFull = position is null;
        if (position is not var (page, x, y))
            return default;
        Texture.WriteRawTextureData(new(x, y, area.width, area.height), rows);
        return glyphs[key] = new(
            (short)x,
            (short)y,
            (short)area.width,
            (short)area.height,
            (short)area.x,
            (short)area.y,
            (byte)page
        );
    }

    static (int Page, int X, int Y)? ReserveArea(int width, int height)
    {
        // Usually the last page has free space.
        for (int i = pages.Count - 1; i >= 0; i--)
            if (pages[i].TryReserve(width, height) is var (x, y))
                return (i, i % PagesPerRow * AtlasPage.Size + x, i / PagesPerRow * AtlasPage.Size + y);
        if (pages.Count >= PreferredPages && ClearUnusedPages() || AddPage())
            return ReserveArea(width, height);
        if (!isFullReported)
            Debug.LogWarning("The glyph atlas is full. Some characters of the visible texts are not displayed.");
        isFullReported = true;
        return null;
    }

    static bool AddPage()
    {
        if (pages.Count == MaxPages)
            return false;
        if (pages.Count * AtlasPage.Size * AtlasPage.Size == Texture.width * Texture.height)
            Grow();
        pages.Add(new());
        return true;
    }

    /// <summary>Enlarges the texture. Glyphs keep their positions in texels, but their texture coordinates change.</summary>
    static void Grow()
    {
        Texture2D previous = Texture;
        Texture = CreateTexture(pages.Count / PagesPerRow * 2);
        Texture.WriteRawTextureData(new(0, 0, previous.width, previous.height), previous.GetRawTextureData());
        Object.Destroy(previous);
        foreach (Label label in labels)
        {
            label.SetVerticesDirty();
            label.SetMaterialDirty();
        }
    }

    static bool ClearUnusedPages()
    {
        ulong usedPages = RequestedPages;
        foreach (Label label in labels)
            usedPages |= label.UsedPages;
        ulong allPages = ulong.MaxValue >> (MaxPages - pages.Count);
        if ((usedPages & allPages) == allPages)
            return false;
        for (int i = 0; i < pages.Count; i++)
            if ((usedPages >> i & 1) == 0)
                pages[i].Clear();
        foreach (var (key, glyph) in glyphs)
            if ((usedPages >> glyph.Page & 1) == 0)
                glyphs.Remove(key);
        isFullReported = false;
        return true;
    }

    static Texture2D CreateTexture(int rows) =>
        new(PagesPerRow * AtlasPage.Size, rows * AtlasPage.Size, GraphicsFormat.R8_UNorm)
        {
            name = "letters",
            wrapMode = TextureWrapMode.Clamp,
            neverStored = true,
        };
}

/// <summary>
/// A glyph in the atlas: its page, its position and size in the texture, and the offset of its image from the point at which it
/// is drawn, all in pixels. The size of a blank glyph is zero.
/// </summary>
readonly record struct Glyph(short X, short Y, short Width, short Height, short Left, short Bottom, byte Page);
