using System.Runtime.InteropServices;
using Engine;

namespace NimbraRenderer.RVT;

/// <summary>
/// Maps pages to tiles. A page without a tile uses the tile of the next larger page that has one. The GPU reads the table as a
/// texture with the entries of level 0 at the bottom and those of the following levels above, each half as wide.
/// </summary>
/// <remarks>An entry consists of the level of the displayed page (4 bits) and the column and row of its tile (6 bits
/// each).</remarks>
public sealed class TexturePageTable
{
    /// <summary>The entry for a page without any tile.</summary>
    public const ushort None = 0xFFFF;
    const int LevelBits = 0xF;

    readonly int size;
    readonly int tilesPerSide;
    readonly ushort[] entries;

    // The tile that belongs to each page itself, in the same order as the entries.
    readonly short[] tiles;

    ushort[]? windows;

    // For each level, the range of rows that must be uploaded to the GPU.
    readonly (int First, int End)[] changed;

    /// <param name="size">The side length in pages of level 0. Must be a power of two.</param>
    public TexturePageTable(int size, int maxLevel, int tilesPerSide)
    {
        (this.size, MaxLevel, this.tilesPerSide) = (size, maxLevel, tilesPerSide);
        changed = new (int, int)[maxLevel + 1];
        entries = new ushort[size * Height];
        tiles = new short[size * Height];
        Clear();
    }

    public int MaxLevel { get; }

    /// <summary>Gets the height of the texture in texels.</summary>
    public int Height => FirstRow(MaxLevel) + (size >> MaxLevel);

    /// <summary>Gets whether the texture must be updated.</summary>
    public bool HasChanged { get; private set; }

    /// <summary>Returns the tile that belongs to a page itself, or -1.</summary>
    public int Find(TexturePage page) => tiles[Place(page, page.Level)];

    public bool Contains(TexturePage page) => page.X + page.Size <= size && page.Z + page.Size <= size;

    /// <summary>Assigns a tile to a page. Smaller pages with their own tiles are not affected.</summary>
    public void Map(TexturePage page, int tile)
    {
        tiles[Place(page, page.Level)] = (short)tile;
        Show(page, Entry(page.Level, tile));
    }

    /// <summary>Removes the tile of a page, which then uses the next larger page.</summary>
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

    /// <summary>Marks the complete texture as outdated, for example after the GPU has lost it.</summary>
    public void ChangeAll()
    {
        HasChanged = true;
        for (int level = 0; level <= MaxLevel; level++)
            changed[level] = (0, size >> level);
    }

    /// <summary>Fills a texture with entries for pages without tiles.</summary>
    public static void WriteNothing(Texture2D picture)
    {
        var nothing = new ushort[picture.width * picture.height];
        nothing.AsSpan().Fill(None);
        WriteAll(picture, nothing);
    }

    /// <summary>Uploads all changed rows to the texture.</summary>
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

    /// <summary>
    /// Writes the windows of a <see cref="ClipMap"/> to a texture, one above the other, followed by the complete coarsest level.
    /// </summary>
    /// <param name="center">The position of the camera in pages of level 0.</param>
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

    /// <summary>Writes an entry to all levels that contain the page, except where a smaller page is displayed.</summary>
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
