using Engine;
using NimbraRenderer.RVT;

namespace NimbraRenderer;

/// <summary>
/// The terrain of an open world. Its heights and materials are streamed from files in the directory "RVTRelease" next to the
/// scene.
/// </summary>
[ScriptApi]
public sealed class OpenWorldRVT : RVTComponent
{
    public Vector3 m_MapOrigin;

    /// <summary>The side length of a chunk (x) and the maximum height of the terrain (y).</summary>
    public Vector2 m_MapChunkSize;
    public Vector2Int m_MapSizeInChunks;

    /// <summary>The number of samples in a row of a chunk's height map.</summary>
    public int m_HeightMapSize;
    public int m_HeightMapSegment = 1;

    /// <summary>The keys of the chunks without terrain, see <see cref="TerrainChunkKey"/>.</summary>
    public int[]? m_ChunkHoles;

    /// <summary>
    /// A material that references the textures that all chunks share. The files of the chunks do not contain these textures.
    /// </summary>
    public Material? m_SharedMaterial;

    /// <summary>
    /// The maximum distance from the camera for each level of detail. The last level has no limit. Null selects the default
    /// distances.
    /// </summary>
    public int[]? LODSettings;

    /// <summary>Gets the bounds of the terrain relative to <see cref="m_MapOrigin"/>.</summary>
    public Bounds box
    {
        get
        {
            Vector2[]? heights = m_TileHeightInfo is { Length: > 0 } heightInfo ? heightInfo : null;
            float minHeight = heights?.Min(static chunk => chunk.x) ?? 0f;
            float maxHeight = heights?.Max(static chunk => chunk.y) ?? m_MapChunkSize.y;
            Bounds bounds = default;
            bounds.SetMinMax(
                new(0f, minHeight, 0f),
                new(m_MapSizeInChunks.x * m_MapChunkSize.x, maxHeight, m_MapSizeInChunks.y * m_MapChunkSize.x)
            );
            return bounds;
        }
    }

    /// <summary>
    /// Gets or sets the function that reads the exported terrain files. Benchmarks replace it to simulate a slow disk.
    /// </summary>
    internal Func<string, byte[]> ReadFile { get; set; } = File.ReadAllBytes;

    protected override bool DeterminesShape => true;

    /// <summary>
    /// Returns the material that blends the layers of a chunk, or null, see <see cref="RVTVolume.GetLayerMaterial"/>.
    /// </summary>
    internal Material? GetLayerMaterial(int x, int z, Material terrainMaterial) =>
        (m_Volume as RVTVolume)?.GetLayerMaterial(x, z, terrainMaterial);

    internal int LayersVersion => (m_Volume as RVTVolume)?.LayersVersion ?? 0;

    protected override RVTVolumeBase? InitVolume()
    {
        string directory = Path.GetDirectoryName(sceneObject.scene?.path) ?? "";
        RVTVolume volume = new()
        {
            ReadFile = ReadFile,
            PageTableType = m_PageTableType,
            m_SceneName = sceneObject.scene?.name ?? "",
            m_ScenePath = ContentFolder.GetPath(Path.Combine(directory, VirtualTextureConfig.ExportRootPath)) + "/",
        };
        volume.LODSettings = LODSettings ?? volume.LODSettings;
        volume.InitVolume(
            m_MapOrigin,
            m_MapChunkSize.x,
            m_HeightMapSize,
            m_MapChunkSize.y,
            m_MapSizeInChunks,
            m_MapTileSize,
            m_PhysicalTileSize,
            m_TileHeightInfo,
            m_ChunkHoles
        );
        volume.InitItemInfo(CollectItemInfo(includeInactive: false));
        return volume;
    }
}
