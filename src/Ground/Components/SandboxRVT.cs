using Engine;
using NimbraRenderer.RVT;

namespace NimbraRenderer;

/// <summary>The terrain of a map whose chunks are loaded and unloaded during the game.</summary>
[ScriptApi]
public sealed class SandboxRVT : RVTComponent
{
    /// <summary>The minimum corner of the map. Its x and z coordinates must be multiples of the chunk size.</summary>
    public Vector3 m_MapOrigin;

    /// <summary>The side length of a chunk. It must be the tile size multiplied by a power of two.</summary>
    public float m_MapChunkSize;

    /// <summary>The maximum height of the terrain above the corner of the map.</summary>
    public float m_HeightScale;
    public Vector2Int m_MapSizeInChunks;

    /// <summary>The keys of the chunks without terrain, see <see cref="TerrainChunkKey"/>.</summary>
    public int[]? m_ChunkHoles;

    /// <summary>The maximum distance from the camera for each level of detail. The last level has no limit.</summary>
    public int[] LODSettings = [50, 80, 150, 300];

    SandboxRVTVolume? ValidVolume => Volume is SandboxRVTVolume { m_Valid: true } volume ? volume : null;

    /// <summary>Limits the frame rate to 30 frames per second, or to 1000 if <paramref name="lock"/> is false.</summary>
    public static void LockFrameRate(bool @lock)
    {
        QualitySettings.vSyncCount = @lock ? 2 : 0;
        Application.targetFrameRate = @lock ? 30 : 1000;
    }

    /// <summary>
    /// Adds a loaded chunk. Its terrain is the object with the name of the scene and the coordinates of the chunk, such as
    /// "Sandbox_3_1".
    /// </summary>
    public void OnTerrainLoaded(int x, int z) => ValidVolume?.OnTerrainChunkLoaded(x, z);

    /// <summary>Adds a loaded chunk with its terrain object.</summary>
    public void OnTerrainLoaded(int x, int z, SceneObject terrain) => ValidVolume?.OnTerrainChunkLoaded(x, z, terrain);

    public void OnTerrainUnLoaded(int x, int z) => ValidVolume?.OnTerrainChunkUnLoaded(x, z);

    /// <summary>Removes a chunk if the given object is its terrain.</summary>
    internal void OnTerrainUnLoaded(int x, int z, SceneObject terrain) => ValidVolume?.OnTerrainChunkUnLoaded(x, z, terrain);

    /// <summary>
    /// Measures the heights of all tiles for <see cref="RVTComponent.m_TileHeightInfo"/> and sets <see cref="m_HeightScale"/>.
    /// The terrain of the chunks needs colliders. For scene authors.
    /// </summary>
    public void GenerateTileHeights()
    {
        if (m_MapTileSize < 1)
            return;
        float maxHeight = m_MapOrigin.y;
        foreach (SandBoxTerrain chunk in SceneObject.FindComponents<SandBoxTerrain>())
        {
            chunk.sceneObject.layer = LayerMask.NameToLayer("Terrain");
            maxHeight = MathF.Max(maxHeight, chunk.GetComponent<MeshRenderer>()?.bounds.max.y ?? maxHeight);
        }
        int tilesPerSide = (int)m_MapChunkSize / m_MapTileSize;
        m_TileHeightInfo = MeasureTiles(
            tilesPerSide * m_MapSizeInChunks.x,
            tilesPerSide * m_MapSizeInChunks.y,
            m_MapTileSize,
            m_MapOrigin,
            1f
        );
        m_HeightScale = maxHeight - m_MapOrigin.y;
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
