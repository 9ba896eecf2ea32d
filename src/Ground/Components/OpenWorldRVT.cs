using Engine;
using NimbraRenderer.RVT;

namespace NimbraRenderer;

/// <summary>
/// The ground of an open world, whose heights and materials are files of their own: they lie beside the scene, in the folder "RVTRelease".
/// </summary>
[ScriptApi]
public sealed class OpenWorldRVT : RVTComponent
{
    public Vector3 m_MapOrigin;

    /// <summary>How much of the world a chunk covers along a side (x), and how high the ground rises (y).</summary>
    public Vector2 m_MapChunkSize;
    public Vector2Int m_MapSizeInChunks;

    /// <summary>How many heights a row of a chunk has.</summary>
    public int m_HeightMapSize;
    public int m_HeightMapSegment = 1;

    /// <summary>The keys of chunks that have no ground.</summary>
    public int[]? m_ChunkHoles;

    /// <summary>Has what the materials of all chunks share. Their files only refer to it, so that it has to come with the scene.</summary>
    public Material? m_SharedMaterial;

    /// <summary>How far from the camera each level of detail reaches.</summary>
    public int[]? LODSettings;

    /// <summary>What the land fills, seen from its corner.</summary>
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

    /// <summary>Reads a whole file.</summary>
    internal Func<string, byte[]> OpenFile { get; set; } = File.ReadAllBytes;

    protected override bool HasShape => true;

    /// <summary>See <see cref="RVTVolume.LayersOf"/>.</summary>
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
