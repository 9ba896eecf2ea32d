using Engine;

namespace NimbraRenderer.RVT;

/// <summary>The settings of a <see cref="VirtualTextureSpace"/>.</summary>
public sealed class RVTPararms
{
    public const int DefaultTilesPerSide = 32;

    /// <summary>The side length of a level 0 page in world units.</summary>
    public int terrainTileSize;

    /// <summary>The world position (x and z) at which the coordinates of the terrain shader start.</summary>
    public Vector2 shaderOrigin;

    /// <summary>The side length of a terrain chunk with its own material, in level 0 pages.</summary>
    public int chunkSizeInTiles = 1;

    /// <summary>
    /// The texture coordinates at the end of a chunk's pages. They exceed 1 if the pages extend beyond the terrain.
    /// </summary>
    public Vector2 uvScale = Vector2.one;

    /// <summary>The size of a tile in texels, without its border.</summary>
    public int tileSize = 128;

    /// <summary>
    /// The number of texels that a tile shares with its neighbors on each side, which prevents visible seams during filtering.
    /// </summary>
    public int borderSize = 4;

    /// <summary>
    /// The number of tiles along a side of the texture, at most 64. There should be more tiles than are ever visible at once.
    /// </summary>
    public int tilesPerSide = DefaultTilesPerSide;

    /// <summary>The side length of the space in level 0 pages. Must be a power of two.</summary>
    public int pageTableSize;

    /// <summary>The level of the largest pages, or -1 for the level at which a single page covers the space.</summary>
    public int maxMipLevel = -1;

    /// <summary>The GPU format of the page table.</summary>
    public PageTableType pageTableType;

    /// <summary>The maximum height of the terrain (x) above its lowest point, and the world height of that point (y).</summary>
    public Vector2 heightRange;
    public VirtualTextureContent contentType = VirtualTextureContent.AlbedoNormalRoughness;

    /// <summary>
    /// Whether the content of the tiles is streamed from files. If the volume's callback returns null, it is called again later.
    /// Such terrain is always rendered with tiles, even if some are missing.
    /// </summary>
    public bool isStreamed;
}
