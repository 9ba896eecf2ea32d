using System.Runtime.InteropServices;
using Engine;

namespace NimbraRenderer.RVT;

// Materials for cameras that render the terrain without tiles. They blend the material layers of the chunks around them.
public sealed partial class RVTVolume
{
    /// <summary>The maximum distance from a camera's chunk, in chunks. The layers are not visible beyond it.</summary>
    const int LayersRange = 2;

    /// <summary>The maximum number of materials for this purpose. The remaining cache entries are for tiles.</summary>
    const int MostLayers = 32;

    /// <summary>Only changed while the worker is idle.</summary>
    readonly List<Onlookers.Eye> eyes = [];

    int eyesVersion;

    /// <summary>
    /// Gets a number that changes when a material is loaded or unloaded, or when cameras move. Must be used on the main thread.
    /// </summary>
    public int LayersVersion => eyesVersion + (m_TerrainMatMgr?.Version ?? 0);

    /// <summary>
    /// Returns the material of a chunk near a camera without tiles, or null if it is not loaded. Must be called on the main
    /// thread.
    /// </summary>
    /// <param name="x">The column of the chunk, relative to the corner of the map; <paramref name="z"/> is its row.</param>
    /// <param name="land">The material of the terrain mesh.</param>
    public Material? LayersOf(int x, int z, Material land)
    {
        foreach (Onlookers.Eye eye in eyes)
            if (!eye.HasTiles && ChunkOf(eye) is var chunk && int.Max(int.Abs(chunk.x - x), int.Abs(chunk.y - z)) <= LayersRange)
                return m_TerrainMatMgr!.FindMade(x, z)?.OnLand(land);
        return null;
    }

    bool TakeEyes()
    {
        ReadOnlySpan<Onlookers.Eye> now = System!.Onlookers.Look();
        if (now.SequenceEqual(CollectionsMarshal.AsSpan(eyes)))
            return false;
        eyes.Clear();
        eyes.AddRange(now);
        eyesVersion++;
        return true;
    }

    /// <summary>Requests the materials around the cameras, the nearest chunks first.</summary>
    void KeepLayers()
    {
        int count = 0;
        for (int ring = 0; ring <= LayersRange; ring++)
            foreach (Onlookers.Eye eye in eyes)
            {
                Vector2Int middle = ChunkOf(eye);
                for (int x = -ring; !eye.HasTiles && x <= ring; x++)
                for (int z = -ring; z <= ring; z += int.Abs(x) == ring ? 1 : 2 * ring)
                {
                    var (column, row) = (middle.x + x, middle.y + z);
                    if (!HasGround(m_OriginChunkX + column, m_OriginChunkZ + row, out _))
                        continue;
                    if (++count > MostLayers)
                        return;
                    m_TerrainMatMgr!.GetTerrainMat(column * m_ChunkSizeInTiles, row * m_ChunkSizeInTiles, pass);
                }
            }
    }

    Vector2Int ChunkOf(in Onlookers.Eye eye) =>
        new(
            (int)MathF.Floor((eye.Place.x - m_Position.x) / m_MapChunkSize),
            (int)MathF.Floor((eye.Place.z - m_Position.z) / m_MapChunkSize)
        );
}
