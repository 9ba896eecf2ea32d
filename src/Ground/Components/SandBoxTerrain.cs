using Engine;

namespace NimbraRenderer;

/// <summary>Reports the ground of one chunk, which is on the same object, to the <see cref="SandboxRVT"/> of the map.</summary>
public sealed class SandBoxTerrain : Component
{
    /// <summary>The name of the object with the map's component.</summary>
    public string m_VolumeName = "";

    /// <summary>The chunk: x and z.</summary>
    public Vector2Int m_PositionID;

    SandboxRVT? m_RVTVolume;

    public override void Start()
    {
        // The map is switched off while another scene is the active one; chunks come all the same.
        SandboxRVT[] maps = SceneObject.FindComponents<SandboxRVT>(includeInactive: true);
        m_RVTVolume = Array.Find(maps, map => map.name == m_VolumeName);
        if (GetComponent<MeshRenderer>()?.sharedMaterial.Exists() == true)
            m_RVTVolume?.OnTerrainLoaded(m_PositionID.x, m_PositionID.y, sceneObject);
    }

    public override void OnDestroy()
    {
        if (m_RVTVolume.Exists())
            m_RVTVolume.OnTerrainUnLoaded(m_PositionID.x, m_PositionID.y, sceneObject);
    }
}
