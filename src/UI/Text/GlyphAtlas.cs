namespace Engine.UI;

/// <summary>
/// A texture with the glyphs of all visible texts. It grows as needed. When it is large, pages whose glyphs no text uses any more
/// are cleared and reused.
/// </summary>
static class GlyphAtlas
{
    const int PagesAcross = 4;

    /// <summary>
    /// The number of pages up to which the atlas grows before it clears unused pages, whose glyphs may be needed again.
    /// </summary>
    const int ComfortablePages = 16;

    /// <summary>The maximum number of pages. Each label stores the pages that it uses as bits of a 64-bit number.</summary>
    const int MostPages = 64;

    /// <summary>
    /// The maximum number of new glyphs per frame. Drawing a glyph takes up to 0.05 ms, so a text with thousands of new
    /// characters is drawn over several frames.
    /// </summary>
    const int MostNewInFrame = 1000;

    static readonly Dictionary<GlyphKey, Glyph> glyphs = [];
    static readonly List<AtlasPage> pages = [];
    static readonly HashSet<Label> labels = [];
    static readonly List<Label> waiting = [];
    static int newInFrame;
    static bool hasStep;
    static bool isFullReported;

    /// <summary>Whether there was no space for the last glyph. Further glyphs would not fit either.</summary>
    static bool isFull;

    public static Texture2D Texture { get; private set; } = NewTexture(rows: 1);

    public static Vector2 TexelSize => new(1f / Texture.width, 1f / Texture.height);

    /// <summary>Gets or sets the pages of all glyphs that were requested since the value was last set to 0.</summary>
    public static ulong AskedPages { get; set; }

    /// <summary>Adds a label that uses glyphs of the atlas.</summary>
    public static void Join(Label label)
    {
        labels.Add(label);
        if (hasStep)
            return;
        hasStep = true;
        Frame.UILayout.Add(BeginFrame);
    }

    public static void Leave(Label label) => labels.Remove(label);

    /// <summary>Gets the position of a glyph. Returns false if the glyph will not be available before the next frame.</summary>
    public static bool TryFind(Typeface typeface, GlyphKey key, out Glyph glyph)
    {
        if (!glyphs.TryGetValue(key, out glyph))
        {
            if (newInFrame >= MostNewInFrame)
                return isFull;
            newInFrame++;
            glyph = Add(typeface, key);
        }
        if (glyph.Width > 0)
            AskedPages |= 1ul << glyph.Page;
        return true;
    }

    /// <summary>Rebuilds the mesh of a label in the next frame, when more glyphs can be drawn.</summary>
    public static void Wait(Label label) => waiting.Add(label);

    static void BeginFrame()
    {
        newInFrame = 0;
        foreach (Label label in labels)
            label.FollowScale();
        foreach (Label label in waiting)
            label.SetVerticesDirty();
        waiting.Clear();
    }

    static Glyph Add(Typeface typeface, GlyphKey key)
    {
        RectInt area = GlyphPainter.Paint(typeface, key, out ReadOnlySpan<byte> rows);
        // Some glyphs are as wide as many characters and may not fit into a page.
        if (area.width == 0 || Math.Max(area.width, area.height) > AtlasPage.Size)
            return glyphs[key] = default;
        var place = TakePlace(area.width, area.height);
        isFull = place is null;
        if (place is not var (page, x, y))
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

    static (int Page, int X, int Y)? TakePlace(int width, int height)
    {
        // Usually the last page has free space.
        for (int i = pages.Count - 1; i >= 0; i--)
            if (pages[i].Take(width, height) is var (x, y))
                return (i, i % PagesAcross * AtlasPage.Size + x, i / PagesAcross * AtlasPage.Size + y);
        if (pages.Count >= ComfortablePages && ClearUnusedPages() || AddPage())
            return TakePlace(width, height);
        if (!isFullReported)
            Debug.LogWarning("The glyph atlas is full. Some characters of the visible texts are not displayed.");
        isFullReported = true;
        return null;
    }

    static bool AddPage()
    {
        if (pages.Count == MostPages)
            return false;
        if (pages.Count * AtlasPage.Size * AtlasPage.Size == Texture.width * Texture.height)
            Grow();
        pages.Add(new());
        return true;
    }

    /// <summary>Enlarges the texture. Glyphs keep their positions in texels, but their texture coordinates change.</summary>
    static void Grow()
    {
        Texture2D former = Texture;
        Texture = NewTexture(pages.Count / PagesAcross * 2);
        Texture.WriteRawTextureData(new(0, 0, former.width, former.height), former.GetRawTextureData());
        Object.Destroy(former);
        foreach (Label label in labels)
        {
            label.SetVerticesDirty();
            label.SetMaterialDirty();
        }
    }

    static bool ClearUnusedPages()
    {
        ulong used = AskedPages;
        foreach (Label label in labels)
            used |= label.UsedPages;
        ulong all = ulong.MaxValue >> (MostPages - pages.Count);
        if ((used & all) == all)
            return false;
        for (int i = 0; i < pages.Count; i++)
            if ((used >> i & 1) == 0)
                pages[i].Clear();
        foreach (var (key, glyph) in glyphs)
            if ((used >> glyph.Page & 1) == 0)
                glyphs.Remove(key);
        isFullReported = false;
        return true;
    }

    static Texture2D NewTexture(int rows) =>
        new(PagesAcross * AtlasPage.Size, rows * AtlasPage.Size, GraphicsFormat.R8_UNorm)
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
