using Engine;
using NimbraRenderer.RVT;

namespace NimbraRenderer;

/// <summary>The terrain of a small scene: a single object with a mesh, which can be moved.</summary>
[ScriptApi]
public sealed class DetailSceneRVT : RVTComponent
{
    public SceneObject? m_Terrain;

    /// <summary>The maximum distance from the camera for each level of detail. The last level has no limit.</summary>
    public int[] LODSettings = [24, 31, 70, 100];

    /// <summary>The minimum corner of the terrain.</summary>
    public Vector3 m_Origin;

    /// <summary>The maximum height of the terrain above its minimum corner.</summary>
    public float m_HeightScale;

    /// <summary>The bounds of the terrain in world space.</summary>
    public Bounds m_Bounds;

    /// <summary>
    /// Sets the offset by which the scene has been moved since it was loaded. Has no effect before the terrain is initialized.
    /// </summary>
    public void SetParentOffset(float x, float y, float z)
    {
        if (m_Volume is DetailSceneRVTVolume volume)
            volume.m_OriginOffset = new(x, y, z);
    }

    /// <summary>Reads origin, size and height from the terrain object. For scene authors.</summary>
    public void ExtractTerrainSizeInfo()
    {
        if (m_Terrain?.GetComponent<MeshRenderer>() is not { } renderer)
            return;
        m_Bounds = renderer.bounds;
        m_Origin = m_Bounds.min;
        m_HeightScale = m_Bounds.size.y;
    }

    /// <summary>
    /// Measures the heights of all tiles for <see cref="RVTComponent.m_TileHeightInfo"/>. The terrain needs a collider. For
    /// scene authors.
    /// </summary>
    public void GenerateTileHeights()
    {
        if (!m_Terrain.Exists() || m_MapTileSize < 1)
            return;
        if (m_Bounds.size == default)
            ExtractTerrainSizeInfo();
        m_Terrain.layer = LayerMask.NameToLayer("Terrain");
        int tilesPerSide = DetailSceneRVTVolume.CountTiles(m_Bounds, m_MapTileSize);
        m_TileHeightInfo = MeasureTiles(tilesPerSide, tilesPerSide, m_MapTileSize, m_Origin, 0.1f);
    }

    protected override RVTVolumeBase? InitVolume()
    {
        DetailSceneRVTVolume volume = new() { LODSettings = LODSettings, m_SceneName = sceneObject.scene?.name ?? "" };
        MeshRenderer? renderer = m_Terrain?.GetComponent<MeshRenderer>();
        if (renderer?.sharedMaterial is not { } material || !material.Exists())
        {
            Debug.LogError($"Cannot create terrain tiles for scene {volume.m_SceneName}: it has no terrain with a material.");
            return volume;
        }
        TerrainInfo terrain = new(renderer, material);
        TerrainInfo.EnableTiles(renderer);
        volume.InitVolume(m_Origin, m_Bounds, m_HeightScale, terrain, m_MapTileSize, m_PhysicalTileSize, m_TileHeightInfo);
        // Include inactive items: some are only used for painting tiles and never enabled.
        volume.InitItemInfo(CollectItemInfo(includeInactive: true, renderer.transform));
        return volume;
    }
}
