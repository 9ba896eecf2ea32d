using Engine;

namespace NimbraRenderer;

/// <summary>Registers its object as the terrain of a chunk with the <see cref="SandboxRVT"/> of the map.</summary>
public sealed class SandBoxTerrain : Component
{
    /// <summary>The name of the object with the <see cref="SandboxRVT"/> component.</summary>
    public string m_VolumeName = "";

    /// <summary>The coordinates of the chunk (x and z).</summary>
    public Vector2Int m_PositionID;

    SandboxRVT? rvtVolume;

    public override void Start()
    {
        // The map is disabled while another scene is active, but its chunks can still be loaded.
        SandboxRVT[] maps = SceneObject.FindComponents<SandboxRVT>(includeInactive: true);
        rvtVolume = Array.Find(maps, map => map.name == m_VolumeName);
        if (GetComponent<MeshRenderer>()?.sharedMaterial.Exists() == true)
            rvtVolume?.OnTerrainLoaded(m_PositionID.x, m_PositionID.y, sceneObject);
    }

    public override void OnDestroy()
    {
        if (rvtVolume.Exists())
            rvtVolume.OnTerrainUnLoaded(m_PositionID.x, m_PositionID.y, sceneObject);
    }
}
