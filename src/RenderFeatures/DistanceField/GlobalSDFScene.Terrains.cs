using Engine;

namespace NimbraRenderer.GlobalSDF;

// The positions of open-world terrains. They have no bricks, so the distance field does not contain them.
public sealed partial class GlobalSDFScene
{
    /// <summary>Gets the terrains that the last call of <see cref="CaptureAllTerrainDatas"/> found.</summary>
    public HashSet<(OpenWorldRVT Land, SDFTerrainData Data)> terrainDatas { get; } = [];

    /// <summary>Finds all open-world terrains in the loaded scenes, including inactive ones.</summary>
    public void CaptureAllTerrainDatas()
    {
        terrainDatas.Clear();
        foreach (OpenWorldRVT land in SceneObject.FindComponents<OpenWorldRVT>(includeInactive: true))
        {
            Bounds box = land.box;
            terrainDatas.Add((land, new(new(box.min, box.max), land.m_MapOrigin)));
        }
    }
}
