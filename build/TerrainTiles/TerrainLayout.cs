namespace TerrainTiles;

/// <summary>
/// The division of an open-world terrain into chunks, and the resolution of the chunks. The fields of OpenWorldRVT must have
/// the same values.
/// </summary>
/// <param name="ChunksPerSide">The number of chunks along each side of the terrain, which is square.</param>
/// <param name="ChunkSize">The length of a chunk's side in world units.</param>
/// <param name="HeightMapSize">The number of height samples in a row of a chunk, including the samples on both edges.</param>
/// <param name="HeightScale">The maximum height of the terrain above its origin.</param>
public sealed record TerrainLayout(int ChunksPerSide, int ChunkSize, int HeightMapSize, float HeightScale)
{
    /// <summary>The number of levels of detail. A tile of level n covers 2^n chunks along each side.</summary>
    public const int Levels = 4;

    /// <summary>The number of samples by which a tile extends beyond each of its edges.</summary>
    public const int Border = 4;

    /// <summary>Gets the number of samples in a row of a height file.</summary>
    public int SamplesPerRow => HeightMapSize - 1 + 2 * Border;
}
