namespace Engine.UI;

/// <summary>
/// The letters that texts on the screen need, in one texture for all of them. It grows with what is asked for; when it is large, the
/// pages are used anew of which no text shows a letter any more.
/// </summary>
static class GlyphAtlas
{
    const int PagesAcross = 4;

    /// <summary>Up to so many it rather grows than forgets letters, which may come back.</summary>
    const int ComfortablePages = 16;

    /// <summary>One bit each says which pages a label uses.</summary>
    const int MostPages = 64;

    /// <summary>
    /// Drawing a letter takes up to 0.05 ms. A text of thousands that nobody has seen yet gets them over several frames.
    /// </summary>
    const int MostNewInFrame = 1000;

    static readonly Dictionary<GlyphKey, Glyph> glyphs = [];
    static readonly List<AtlasPage> pages = [];
    static readonly HashSet<Label> labels = [];
    static readonly List<Label> waiting = [];
    static int newInFrame;
    static bool hasStep;
    static bool isFullReported;

    /// <summary>The last letter has found no place, and the next ones would not either.</summary>
    static bool isFull;

    public static Texture2D Texture { get; private set; } = NewTexture(rows: 1);

    public static Vector2 TexelSize => new(1f / Texture.width, 1f / Texture.height);

    /// <summary>The pages of all letters that were asked for since somebody has set it to 0.</summary>
    public static ulong AskedPages { get; set; }

    /// <summary>The label shows letters of the atlas from now on.</summary>
    public static void Join(Label label)
    {
        labels.Add(label);
        if (hasStep)
            return;
        hasStep = true;
        Frame.UILayout.Add(BeginFrame);
    }

    public static void Leave(Label label) => labels.Remove(label);

    /// <summary>Where a letter lies. The answer is false when it will only be there in the next frame.</summary>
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

    /// <summary>Has a label make its mesh again in the next frame, when further letters can be drawn.</summary>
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
        // Some signs are many letters wide, and may not fit into any page.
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
        // The latest page is the one with room, unless others were cleared.
        for (int i = pages.Count - 1; i >= 0; i--)
            if (pages[i].Take(width, height) is var (x, y))
                return (i, i % PagesAcross * AtlasPage.Size + x, i / PagesAcross * AtlasPage.Size + y);
        if (pages.Count >= ComfortablePages && ClearUnusedPages() || AddPage())
            return TakePlace(width, height);
        if (!isFullReported)
            Debug.LogWarning("the texts on the screen need more letters than there is room for; some stay empty");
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

    /// <summary>The letters stay where they are, but that is another part of the whole.</summary>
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
/// A letter in the atlas: where it lies there, how large it is, and where its picture begins from the point at which the letter is
/// placed, all in pixels. A letter without ink has no size.
/// </summary>
readonly record struct Glyph(short X, short Y, short Width, short Height, short Left, short Bottom, byte Page);
