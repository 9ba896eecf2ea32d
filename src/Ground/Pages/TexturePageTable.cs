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
    /// <summary>The entry of a page if neither the page nor any larger page around it has a tile.</summary>
    public const ushort None = 0xFFFF;
    const int LevelMask = 0xF;

    readonly int size;
    readonly int tilesPerSide;
    readonly ushort[] entries;

    // The tile that belongs to each page itself, in the same order as the entries.
    readonly short[] tiles;

    ushort[]? clipMapTexels;

    // For each level, the range of rows that must be uploaded to the GPU.
    readonly (int First, int End)[] changedRows;

    /// <param name="size">The side length in pages of level 0. Must be a power of two.</param>
    public TexturePageTable(int size, int maxLevel, int tilesPerSide)
    {
        (this.size, MaxLevel, this.tilesPerSide) = (size, maxLevel, tilesPerSide);
        changedRows = new (int, int)[maxLevel + 1];
        entries = new ushort[size * Height];
        tiles = new short[size * Height];
        Clear();
    }

    public int MaxLevel { get; }

    /// <summary>Gets the height of the texture in texels.</summary>
    public int Height => GetFirstRow(MaxLevel) + (size >> MaxLevel);

    /// <summary>Gets whether the texture must be updated.</summary>
    public bool HasChanged { get; private set; }

    /// <summary>Returns the index of the tile that is assigned to exactly this page, or -1.</summary>
    public int FindTile(TexturePage page) => tiles[GetIndex(page, page.Level)];

    public bool Contains(TexturePage page) => page.X + page.Size <= size && page.Z + page.Size <= size;

    /// <summary>Assigns a tile to a page. Smaller pages with their own tiles are not affected.</summary>
    public void Map(TexturePage page, int tile)
    {
        tiles[GetIndex(page, page.Level)] = (short)tile;
        WriteEntry(page, EncodeEntry(page.Level, tile));
    }

    /// <summary>Removes the tile of a page, which then uses the tile of the next larger page.</summary>
    public void Unmap(TexturePage page)
    {
        tiles[GetIndex(page, page.Level)] = -1;
        ushort containingEntry = None;
        for (int level = page.Level + 1; level <= MaxLevel && containingEntry == None; level++)
            if (FindTile(page.GetContainingPage(level)) is >= 0 and var tile)
                containingEntry = EncodeEntry(level, tile);
        WriteEntry(page, containingEntry);
    }

    public void Clear()
    {
        entries.AsSpan().Fill(None);
        tiles.AsSpan().Fill(-1);
        MarkAllChanged();
    }

    /// <summary>Marks all rows for the next upload, for example because the GPU texture was created again.</summary>
    public void MarkAllChanged()
    {
        HasChanged = true;
        for (int level = 0; level <= MaxLevel; level++)
            changedRows[level] = (0, size >> level);
    }

    /// <summary>Fills a texture with entries for pages without tiles.</summary>
    public static void ClearTexture(Texture2D texture)
    {
        var texels = new ushort[texture.width * texture.height];
        texels.AsSpan().Fill(None);
        WriteTexels(texture, texels);
    }

    /// <summary>Uploads all changed rows to the texture.</summary>
    public void Write(Texture2D texture)
    {
        for (int level = 0; level <= MaxLevel; level++)
        {
            var (first, end) = changedRows[level];
            if (first >= end)
                continue;
            var region = new RectInt(0, GetFirstRow(level) + first, size, end - first);
            texture.WriteRawTextureData(region, MemoryMarshal.AsBytes(entries.AsSpan(region.y * size, region.height * size)));
            changedRows[level] = (int.MaxValue, 0);
        }
        HasChanged = false;
    }

    /// <summary>
    /// Writes the windows of a <see cref="ClipMap"/> to a texture, one above the other, followed by the complete coarsest level.
    /// </summary>
    /// <param name="center">The position of the camera in pages of level 0.</param>
    public void WriteClipMap(Texture2D texture, Vector2Int center)
    {
        int width = texture.width;
        Span<ushort> texels = clipMapTexels ??= new ushort[width * texture.height];
        texels.Fill(None);
        for (int level = 0; level <= MaxLevel; level++)
        {
            int pagesPerSide = size >> level;
            bool isCoarsest = level == MaxLevel;
            var (firstX, firstZ) = isCoarsest
                ? (0, 0)
                : (ClipMap.GetFirstPage(center.x, level), ClipMap.GetFirstPage(center.y, level));
            int side = isCoarsest ? pagesPerSide : ClipMap.WindowSize;
            int start = int.Clamp(firstX, 0, pagesPerSide);
            int end = int.Clamp(firstX + side, start, pagesPerSide);
            for (int row = 0; row < side; row++)
                if (firstZ + row >= 0 && firstZ + row < pagesPerSide)
                    entries
                        .AsSpan((GetFirstRow(level) + firstZ + row) * size + start, end - start)
                        .CopyTo(texels[((ClipMap.WindowSize * level + row) * width + start - firstX)..]);
        }
        WriteTexels(texture, clipMapTexels);
        HasChanged = false;
    }

    static void WriteTexels(Texture2D texture, ushort[] texels) =>
        texture.WriteRawTextureData(new(0, 0, texture.width, texture.height), MemoryMarshal.AsBytes(texels));

    /// <summary>
    /// Writes an entry to the area of a page at the level of the page and at all finer levels, except where a smaller page is
    /// displayed.
    /// </summary>
    void WriteEntry(TexturePage page, ushort entry)
    {
        HasChanged = true;
        for (int level = 0; level <= page.Level; level++)
        {
            int side = page.Size >> level;
            int start = GetIndex(page, level);
            for (int row = 0; row < side; row++)
                foreach (ref ushort currentEntry in entries.AsSpan(start + row * size, side))
                    if ((currentEntry & LevelMask) >= page.Level)
                        currentEntry = entry;
            int firstRow = page.Z >> level;
            changedRows[level] = (int.Min(changedRows[level].First, firstRow), int.Max(changedRows[level].End, firstRow + side));
        }
    }

    ushort EncodeEntry(int level, int tile) => (ushort)(level | tile % tilesPerSide << 4 | tile / tilesPerSide << 10);

    int GetIndex(TexturePage page, int level) => (GetFirstRow(level) + (page.Z >> level)) * size + (page.X >> level);

    int GetFirstRow(int level) => 2 * size - (2 * size >> level);
}
