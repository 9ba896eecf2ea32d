using System.Runtime.InteropServices;
using Engine;

namespace NimbraRenderer.RVT;

/// <summary>
/// Which tile shows each page. A page without a tile is shown by the nearest larger one that has one. What the graphics device reads
/// is one picture: the entries of level 0 at the bottom, those of each next level above them, half as many a side.
/// </summary>
/// <remarks>An entry has the level of what it shows in 4 bits, then the column and the row of its tile in 6 bits each.</remarks>
public sealed class TexturePageTable
{
    /// <summary>The entry where nothing is there to be shown.</summary>
    public const ushort None = 0xFFFF;
    const int LevelBits = 0xF;

    readonly int size;
    readonly int tilesPerSide;
    readonly ushort[] entries;

    // Each page's own tile, in the same order as the entries.
    readonly short[] tiles;

    ushort[]? windows;

    // For each level the rows that the device does not have yet.
    readonly (int First, int End)[] changed;

    /// <param name="size">Level 0 pages along a side: a power of two.</param>
    public TexturePageTable(int size, int maxLevel, int tilesPerSide)
    {
        (this.size, MaxLevel, this.tilesPerSide) = (size, maxLevel, tilesPerSide);
        changed = new (int, int)[maxLevel + 1];
        entries = new ushort[size * Height];
        tiles = new short[size * Height];
        Clear();
    }

    public int MaxLevel { get; }

    /// <summary>Of the picture.</summary>
    public int Height => FirstRow(MaxLevel) + (size >> MaxLevel);

    /// <summary>The device's picture is not up to date.</summary>
    public bool HasChanged { get; private set; }

    /// <summary>The tile that a page has of its own, or -1.</summary>
    public int Find(TexturePage page) => tiles[Place(page, page.Level)];

    public bool Contains(TexturePage page) => page.X + page.Size <= size && page.Z + page.Size <= size;

    /// <summary>Shows a page by a tile, wherever there is nothing finer.</summary>
    public void Map(TexturePage page, int tile)
    {
        tiles[Place(page, page.Level)] = (short)tile;
        Show(page, Entry(page.Level, tile));
    }

    /// <summary>Shows instead of a page's own tile the next larger one.</summary>
    public void Unmap(TexturePage page)
    {
        tiles[Place(page, page.Level)] = -1;
        ushort larger = None;
        for (int level = page.Level + 1; level <= MaxLevel && larger == None; level++)
            if (Find(page.Within(level)) is >= 0 and var tile)
                larger = Entry(level, tile);
        Show(page, larger);
    }

    public void Clear()
    {
        entries.AsSpan().Fill(None);
        tiles.AsSpan().Fill(-1);
        ChangeAll();
    }

    /// <summary>The device has lost its picture.</summary>
    public void ChangeAll()
    {
        HasChanged = true;
        for (int level = 0; level <= MaxLevel; level++)
            changed[level] = (0, size >> level);
    }

    /// <summary>Makes a picture in which no page has a tile.</summary>
    public static void WriteNothing(Texture2D picture)
    {
        var nothing = new ushort[picture.width * picture.height];
        nothing.AsSpan().Fill(None);
        WriteAll(picture, nothing);
    }

    /// <summary>Brings the device's picture up to date.</summary>
    public void Write(Texture2D picture)
    {
        for (int level = 0; level <= MaxLevel; level++)
        {
            var (first, end) = changed[level];
            if (first >= end)
                continue;
            var part = new RectInt(0, FirstRow(level) + first, size, end - first);
            picture.WriteRawTextureData(part, MemoryMarshal.AsBytes(entries.AsSpan(part.y * size, part.height * size)));
            changed[level] = (int.MaxValue, 0);
        }
        HasChanged = false;
    }

    /// <summary>Makes a picture of the windows of a <see cref="ClipMap"/>, one above the other, and of the whole coarsest level above them.</summary>
    /// <param name="center">In pages of level 0.</param>
    public void WriteClipMap(Texture2D picture, Vector2Int center)
    {
        int width = picture.width;
        Span<ushort> all = windows ??= new ushort[width * picture.height];
        all.Fill(None);
        for (int level = 0; level <= MaxLevel; level++)
        {
            int pages = size >> level;
            bool isWhole = level == MaxLevel;
            var (firstX, firstZ) = isWhole ? (0, 0) : (ClipMap.FirstPage(center.x, level), ClipMap.FirstPage(center.y, level));
            int side = isWhole ? pages : ClipMap.Side;
            int start = int.Clamp(firstX, 0, pages);
            int end = int.Clamp(firstX + side, start, pages);
            for (int row = 0; row < side; row++)
                if (firstZ + row >= 0 && firstZ + row < pages)
                    entries
                        .AsSpan((FirstRow(level) + firstZ + row) * size + start, end - start)
                        .CopyTo(all[((ClipMap.Side * level + row) * width + start - firstX)..]);
        }
        WriteAll(picture, windows);
        HasChanged = false;
    }

    static void WriteAll(Texture2D picture, ushort[] texels) =>
        picture.WriteRawTextureData(new(0, 0, picture.width, picture.height), MemoryMarshal.AsBytes(texels));

    /// <summary>Writes an entry over those of the same or a larger level, in all levels that have the page in them.</summary>
    void Show(TexturePage page, ushort entry)
    {
        HasChanged = true;
        for (int level = 0; level <= page.Level; level++)
        {
            int side = page.Size >> level;
            int start = Place(page, level);
            for (int row = 0; row < side; row++)
                foreach (ref ushort shown in entries.AsSpan(start + row * size, side))
                    if ((shown & LevelBits) >= page.Level)
                        shown = entry;
            int first = page.Z >> level;
            changed[level] = (int.Min(changed[level].First, first), int.Max(changed[level].End, first + side));
        }
    }

    ushort Entry(int level, int tile) => (ushort)(level | tile % tilesPerSide << 4 | tile / tilesPerSide << 10);

    int Place(TexturePage page, int level) => (FirstRow(level) + (page.Z >> level)) * size + (page.X >> level);

    int FirstRow(int level) => 2 * size - (2 * size >> level);
}
