using Engine;

namespace NimbraRenderer;

public sealed partial class NimbraAdditionalCameraData
{
    /// <summary>
    /// Whether the main camera draws terrain from virtual texture tiles. If false, the terrain layers are blended while
    /// drawing, as for all other cameras.
    /// </summary>
    public static bool RenderTerrainWithRVT = true;

    /// <summary>The prefix of the name of the object with the terrain. The name of the scene follows.</summary>
    const string TerrainNamePrefix = "RVTVolume-";

    /// <summary>
    /// The terrain of the scene that contains the camera, for scripts. The camera renders the terrain of the active scene.
    /// </summary>
    public RVTComponent? m_RVTVolume;

    public override void Start()
    {
        if (!m_RVTVolume.Exists() && sceneObject.scene is { } scene)
            m_RVTVolume = Array
                .Find(scene.GetRootObjects(), root => root.name == TerrainNamePrefix + scene.name)
                ?.GetComponent<RVTComponent>();
    }
}
