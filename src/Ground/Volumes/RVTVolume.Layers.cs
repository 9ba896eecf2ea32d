using System.Runtime.InteropServices;
using Engine;

namespace NimbraRenderer.RVT;

// Materials for cameras that render the terrain without tiles. They blend the material layers of the chunks around them.
public sealed partial class RVTVolume
{
    /// <summary>
    /// The maximum distance of chunks with blended layers from a camera's chunk, in chunks. Beyond it, the layers are not
    /// visible.
    /// </summary>
    const int LayersRange = 2;

    /// <summary>
    /// The maximum number of materials that are loaded for cameras without tiles. The remaining cache entries are for tiles.
    /// </summary>
    const int MaxLayerMaterials = 32;

    /// <summary>The cameras at the last update. The list is only changed while the worker is idle.</summary>
    readonly List<TerrainCameras.Viewpoint> viewpoints = [];

    int viewpointsVersion;

    /// <summary>
    /// Gets a number that changes when a material is loaded or unloaded, or when cameras move. Must be used on the main thread.
    /// </summary>
    public int LayersVersion => viewpointsVersion + (terrainMatMgr?.Version ?? 0);

    /// <summary>
    /// Returns the material that blends the layers of a chunk. Returns null if no camera without tiles is near the chunk, or if
    /// the material is not loaded yet. Must be called on the main thread.
    /// </summary>
    /// <param name="x">The column of the chunk, relative to the corner of the map; <paramref name="z"/> is its row.</param>
    /// <param name="terrainMaterial">The material of the terrain mesh.</param>
    public Material? GetLayerMaterial(int x, int z, Material terrainMaterial)
    {
        foreach (TerrainCameras.Viewpoint viewpoint in viewpoints)
            if (
                !viewpoint.HasTiles
                && GetChunk(viewpoint) is var chunk
                && int.Max(int.Abs(chunk.x - x), int.Abs(chunk.y - z)) <= LayersRange
            )
                return terrainMatMgr!.FindReadyMaterial(x, z)?.GetMeshMaterial(terrainMaterial);
        return null;
    }

    bool UpdateViewpoints()
    {
        ReadOnlySpan<TerrainCameras.Viewpoint> currentViewpoints = System!.Cameras.GetViewpoints();
        if (currentViewpoints.SequenceEqual(CollectionsMarshal.AsSpan(viewpoints)))
            return false;
        viewpoints.Clear();
        viewpoints.AddRange(currentViewpoints);
        viewpointsVersion++;
        return true;
    }

    /// <summary>Requests the materials around the cameras, the nearest chunks first.</summary>
    void RequestLayerMaterials()
    {
        int materialCount = 0;
        for (int ring = 0; ring <= LayersRange; ring++)
            foreach (TerrainCameras.Viewpoint viewpoint in viewpoints)
            {
                Vector2Int center = GetChunk(viewpoint);
                for (int x = -ring; !viewpoint.HasTiles && x <= ring; x++)
                for (int z = -ring; z <= ring; z += int.Abs(x) == ring ? 1 : 2 * ring)
                {
                    var (column, row) = (center.x + x, center.y + z);
                    if (!HasTerrain(m_OriginChunkX + column, m_OriginChunkZ + row, out _))
                        continue;
                    if (++materialCount > MaxLayerMaterials)
                        return;
                    terrainMatMgr!.GetTerrainMat(column * m_ChunkSizeInTiles, row * m_ChunkSizeInTiles, pass);
                }
            }
    }

    Vector2Int GetChunk(in TerrainCameras.Viewpoint viewpoint) =>
        new(
            (int)MathF.Floor((viewpoint.Position.x - m_Position.x) / m_MapChunkSize),
            (int)MathF.Floor((viewpoint.Position.z - m_Position.z) / m_MapChunkSize)
        );
}
