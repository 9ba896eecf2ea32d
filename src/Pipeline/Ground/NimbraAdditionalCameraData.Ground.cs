using Engine;

namespace NimbraRenderer;

public sealed partial class NimbraAdditionalCameraData
{
    /// <summary>Off, the ground of all scenes is blended as it is drawn.</summary>
    public static bool RenderTerrainWithRVT = true;

    /// <summary>The object that has the ground is called this and the name of its scene.</summary>
    const string GroundName = "RVTVolume-";

    /// <summary>For scripts: the ground of the scene that the camera stands in. What it shows is the ground of the active scene.</summary>
    public RVTComponent? m_RVTVolume;

    public override void Start()
    {
        if (!m_RVTVolume.Exists() && sceneObject.scene is { } scene)
            m_RVTVolume = Array
                .Find(scene.GetRootObjects(), root => root.name == GroundName + scene.name)
                ?.GetComponent<RVTComponent>();
    }
}
