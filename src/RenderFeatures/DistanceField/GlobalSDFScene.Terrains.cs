using Engine;

namespace NimbraRenderer.GlobalSDF;

// Land is not in the field: it has no bricks. Whoever wants to know where it lies finds it here.
public sealed partial class GlobalSDFScene
{
    /// <summary>The lands that the last capture has found.</summary>
    public HashSet<(OpenWorldRVT Land, SDFTerrainData Data)> terrainDatas { get; } = [];

    /// <summary>Notes all lands of the open scenes, whether they are shown or not.</summary>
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
