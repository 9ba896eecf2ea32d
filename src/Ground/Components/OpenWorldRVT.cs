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

    /// <summary>The keys of chunks without terrain.</summary>
    public int[]? m_ChunkHoles;

    /// <summary>
    /// A material that references the textures that all chunks share. The files of the chunks do not contain these textures.
    /// </summary>
    public Material? m_SharedMaterial;

    /// <summary>The distance from the camera up to which each level of detail is used.</summary>
    public int[]? LODSettings;

    /// <summary>Gets the bounds of the terrain relative to its minimum corner.</summary>
    public Bounds box
    {
        get
        {
            Vector2[]? heights = m_TileHeightInfo is { Length: > 0 } known ? known : null;
            float lowest = heights?.Min(static chunk => chunk.x) ?? 0f;
            float highest = heights?.Max(static chunk => chunk.y) ?? m_MapChunkSize.y;
            Bounds all = default;
            all.SetMinMax(
                new(0f, lowest, 0f),
                new(m_MapSizeInChunks.x * m_MapChunkSize.x, highest, m_MapSizeInChunks.y * m_MapChunkSize.x)
            );
            return all;
        }
    }

    /// <summary>Gets or sets the function that reads a file.</summary>
    internal Func<string, byte[]> OpenFile { get; set; } = File.ReadAllBytes;

    protected override bool HasShape => true;

    /// <summary>Returns the material layers of a chunk, see <see cref="RVTVolume.LayersOf"/>.</summary>
    internal Material? LayersOf(int x, int z, Material land) => (m_Volume as RVTVolume)?.LayersOf(x, z, land);

    internal int LayersVersion => (m_Volume as RVTVolume)?.LayersVersion ?? 0;

    protected override RVTVolumeBase? InitVolume()
    {
        string folder = Path.GetDirectoryName(sceneObject.scene?.path) ?? "";
        RVTVolume volume = new()
        {
            OpenFile = OpenFile,
            PageTableType = m_PageTableType,
            m_SceneName = sceneObject.scene?.name ?? "",
            m_ScenePath = ContentFolder.PathOf(Path.Combine(folder, VirtualTextureConfig.ExportRootPath)) + "/",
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
