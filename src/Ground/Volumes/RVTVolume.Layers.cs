using System.Runtime.InteropServices;
using Engine;

namespace NimbraRenderer.RVT;

// Cameras without tiles see the ground blended as it is drawn. For that the materials of the chunks around them have to be there.
public sealed partial class RVTVolume
{
    /// <summary>How many chunks away from a camera's own. Farther off, one does not see the layers.</summary>
    const int LayersRange = 2;

    /// <summary>The others are for tiles.</summary>
    const int MostLayers = 32;

    /// <summary>Changed only while the worker has nothing in hand.</summary>
    readonly List<Onlookers.Eye> eyes = [];

    int eyesVersion;

    /// <summary>Main thread: changes with every material that comes or goes, and with the cameras.</summary>
    public int LayersVersion => eyesVersion + (m_TerrainMatMgr?.Version ?? 0);

    /// <summary>Main thread: what a chunk near a camera without tiles is drawn with, or null while that is not here.</summary>
    /// <param name="x">Counted from the corner of the map, as <paramref name="z"/>.</param>
    /// <param name="land">The material of the land's mesh.</param>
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

    /// <summary>The nearest ones first.</summary>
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
