using Engine;
using NimbraRenderer.RVT;

namespace NimbraRenderer;

/// <summary>The ground of a map whose chunks come and go.</summary>
[ScriptApi]
public sealed class SandboxRVT : RVTComponent
{
    /// <summary>The corner of the map, which is the corner of a chunk.</summary>
    public Vector3 m_MapOrigin;

    /// <summary>How much of the world a chunk covers along a side: 1, 2, 4 or any power of two of tiles.</summary>
    public float m_MapChunkSize;

    /// <summary>How high the ground rises above the map's corner.</summary>
    public float m_HeightScale;
    public Vector2Int m_MapSizeInChunks;

    /// <summary>The keys of chunks that have no ground.</summary>
    public int[]? m_ChunkHoles;

    /// <summary>How far from the camera each level of detail reaches.</summary>
    public int[] LODSettings = [50, 80, 150, 300];

    SandboxRVTVolume? ValidVolume => Volume is SandboxRVTVolume { m_Valid: true } volume ? volume : null;

    /// <summary>30 frames a second, or as many as there can be.</summary>
    public static void LockFrameRate(bool @lock)
    {
        QualitySettings.vSyncCount = @lock ? 2 : 0;
        Application.targetFrameRate = @lock ? 30 : 1000;
    }

    /// <summary>A chunk has been loaded. Its ground is the object with the name of the scene and the chunk, as in "Sandbox_3_1".</summary>
    public void OnTerrainLoaded(int x, int z) => ValidVolume?.OnTerrainChunkLoaded(x, z);

    /// <summary>A chunk has been loaded with its ground.</summary>
    public void OnTerrainLoaded(int x, int z, SceneObject terrain) => ValidVolume?.OnTerrainChunkLoaded(x, z, terrain);

    public void OnTerrainUnLoaded(int x, int z) => ValidVolume?.OnTerrainChunkUnLoaded(x, z);

    /// <summary>The ground of a chunk is gone.</summary>
    internal void OnTerrainUnLoaded(int x, int z, SceneObject terrain) => ValidVolume?.OnTerrainChunkUnLoaded(x, z, terrain);

    /// <summary>For those who make scenes: fills the table of heights. The ground of the chunks needs colliders.</summary>
    public void GenerateTileHeights()
    {
        if (m_MapTileSize < 1)
            return;
        float highest = m_MapOrigin.y;
        foreach (SandBoxTerrain chunk in SceneObject.FindComponents<SandBoxTerrain>())
        {
            chunk.sceneObject.layer = LayerMask.NameToLayer("Terrain");
            highest = MathF.Max(highest, chunk.GetComponent<MeshRenderer>()?.bounds.max.y ?? highest);
        }
        int tiles = (int)m_MapChunkSize / m_MapTileSize;
        m_TileHeightInfo = MeasureTiles(tiles * m_MapSizeInChunks.x, tiles * m_MapSizeInChunks.y, m_MapTileSize, m_MapOrigin, 1f);
        m_HeightScale = highest - m_MapOrigin.y;
    }

    protected override RVTVolumeBase? InitVolume()
    {
        SandboxRVTVolume volume = new() { LODSettings = LODSettings, m_SceneName = sceneObject.scene?.name ?? "" };
        volume.InitVolume(
            m_MapOrigin,
            m_MapChunkSize,
            m_HeightScale,
            m_MapSizeInChunks,
            m_MapTileSize,
            m_PhysicalTileSize,
            m_TileHeightInfo,
            m_ChunkHoles
        );
        return volume;
    }

    protected override void UpdateMethod()
    {
        ValidVolume?.UpdateTerrainChunkMats();
        base.UpdateMethod();
    }
}
