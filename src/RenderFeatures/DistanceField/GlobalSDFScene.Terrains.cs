using Engine;

namespace NimbraRenderer.GlobalSDF;

// The positions of open-world terrains. They have no bricks, so the distance field does not contain them.
public sealed partial class GlobalSDFScene
{
    /// <summary>Gets the terrains that the last call of <see cref="CaptureAllTerrainDatas"/> found.</summary>
    public HashSet<(OpenWorldRVT Terrain, SDFTerrainData Data)> terrainDatas { get; } = [];

    /// <summary>Finds all open-world terrains in the loaded scenes, including inactive ones.</summary>
    public void CaptureAllTerrainDatas()
    {
        terrainDatas.Clear();
        foreach (OpenWorldRVT terrain in SceneObject.FindComponents<OpenWorldRVT>(includeInactive: true))
        {
            Bounds bounds = terrain.box;
            terrainDatas.Add((terrain, new(new(bounds.min, bounds.max), terrain.m_MapOrigin)));
        }
    }
}
