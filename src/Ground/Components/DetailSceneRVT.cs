using Engine;
using NimbraRenderer.RVT;

namespace NimbraRenderer;

/// <summary>The ground of a small scene: one object with a mesh, which may be moved as a whole.</summary>
[ScriptApi]
public sealed class DetailSceneRVT : RVTComponent
{
    public SceneObject? m_Terrain;

    /// <summary>How far from the camera each level of detail reaches.</summary>
    public int[] LODSettings = [24, 31, 70, 100];

    /// <summary>The corner of the ground, how high it rises above that, and how much there is of it.</summary>
    public Vector3 m_Origin;
    public float m_HeightScale;
    public Bounds m_Bounds;

    /// <summary>The scene has been moved by that much since it began. Before its ground has been set up that says nothing.</summary>
    public void SetParentOffset(float x, float y, float z)
    {
        if (m_Volume is DetailSceneRVTVolume volume)
            volume.m_OriginOffset = new(x, y, z);
    }

    /// <summary>For those who make scenes: takes origin, size and height from the ground as it stands there.</summary>
    public void ExtractTerrainSizeInfo()
    {
        if (m_Terrain?.GetComponent<MeshRenderer>() is not { } shown)
            return;
        m_Bounds = shown.bounds;
        m_Origin = m_Bounds.min;
        m_HeightScale = m_Bounds.size.y;
    }

    /// <summary>For those who make scenes: fills the table of heights. The ground needs a collider.</summary>
    public void GenerateTileHeights()
    {
        if (!m_Terrain.Exists() || m_MapTileSize < 1)
            return;
        if (m_Bounds.size == default)
            ExtractTerrainSizeInfo();
        m_Terrain.layer = LayerMask.NameToLayer("Terrain");
        int count = DetailSceneRVTVolume.CountTiles(m_Bounds, m_MapTileSize);
        m_TileHeightInfo = MeasureTiles(count, count, m_MapTileSize, m_Origin, 0.1f);
    }

    protected override RVTVolumeBase? InitVolume()
    {
        DetailSceneRVTVolume volume = new() { LODSettings = LODSettings, m_SceneName = sceneObject.scene?.name ?? "" };
        MeshRenderer? shown = m_Terrain?.GetComponent<MeshRenderer>();
        if (shown?.sharedMaterial is not { } material || !material.Exists())
        {
            Debug.LogError($"Scene {volume.m_SceneName} has no ground that could be painted.");
            return volume;
        }
        TerrainInfo ground = new(shown, material);
        TerrainInfo.SetPainted(shown);
        volume.InitVolume(m_Origin, m_Bounds, m_HeightScale, ground, m_MapTileSize, m_PhysicalTileSize, m_TileHeightInfo);
        // Some are there for the tiles alone, and never switched on.
        volume.InitItemInfo(CollectItemInfo(includeInactive: true, shown.transform));
        return volume;
    }
}
