using Engine;

namespace NimbraRenderer.RVT;

/// <summary>What a volume says about a space that it wants.</summary>
public sealed class RVTPararms
{
    public const int TilesPerSide = 32;

    /// <summary>How much of the world a level 0 page covers along a side.</summary>
    public int terrainTileSize;

    /// <summary>Where in the world (x and z) the places begin that the ground's shader knows.</summary>
    public Vector2 shadedFrom;

    /// <summary>How many level 0 pages a side of the ground's pieces has that have a material each.</summary>
    public int chunkSizeInTiles = 1;

    /// <summary>What the texture coordinates of such a piece reach up to.</summary>
    public Vector2 uvScale = Vector2.one;

    /// <summary>In texels, without the border.</summary>
    public int tileSize = 128;

    /// <summary>Texels around each tile that it shares with its neighbours, so that no seam shows where colours are mixed.</summary>
    public int borderSize = 4;

    /// <summary>How many tiles its textures hold along a side; 64 at most. It should be more than are ever seen at once.</summary>
    public int tilesPerSide = TilesPerSide;

    /// <summary>How many level 0 pages the space has along a side: a power of two.</summary>
    public int pageTableSize;

    /// <summary>The level of the largest pages; -1 for one page that covers all.</summary>
    public int maxMipLevel = -1;

    /// <summary>In which form the graphics device has the table of its pages.</summary>
    public PageTableType pageTableType;

    /// <summary>The height of the ground, and the height that it begins at.</summary>
    public Vector2 heightRange;
    public VirtualTextureContent contentType = VirtualTextureContent.AlbedoNormalRoughness;

    /// <summary>
    /// What the tiles show lies in files that are read meanwhile: where the volume's callback gives nothing it is asked again. The ground
    /// has no other picture, so that it is shown by its tiles even where some are missing.
    /// </summary>
    public bool isFromFiles;
}
