namespace LandTiles;

/// <summary>How a wide land is cut into chunks, and how many heights those have. The fields of OpenWorldRVT say the same.</summary>
/// <param name="ChunksPerSide">The land is square.</param>
/// <param name="ChunkSize">How much of the world a chunk covers along a side.</param>
/// <param name="HeightMapSize">How many heights a row of a chunk has, those at both of its edges included.</param>
/// <param name="HeightScale">How high the land can rise above its origin.</param>
public sealed record LandCut(int ChunksPerSide, int ChunkSize, int HeightMapSize, float HeightScale)
{
    /// <summary>A tile of heights of level n covers 2^n chunks along a side.</summary>
    public const int Levels = 4;

    /// <summary>How many samples of its neighbours each tile has along its edges.</summary>
    public const int Border = 4;

    /// <summary>The heights in a row of a file.</summary>
    public int SamplesPerRow => HeightMapSize - 1 + 2 * Border;
}
