using Engine;
using NimbraRenderer.RVT;

namespace NimbraRenderer;

// The ground of the scene that the camera stands in. It is there while that scene is the active one.
public sealed partial class NimbraAdditionalCameraData
{
    /// <summary>Off, the ground of all scenes is blended as it is drawn.</summary>
    public static bool RenderTerrainWithRVT = true;

    /// <summary>The object that has the ground is called this and the name of its scene.</summary>
    const string GroundName = "RVTVolume-";

    string sceneName = "";

    public RVTComponent? m_RVTVolume;

    [NoVAzaviz]
    public VirtualTextureSystem? rvtSys => m_RVTVolume.Exists() ? m_RVTVolume.RVTSystem : null;

    public override void Start()
    {
        if (sceneObject.scene is not { } scene)
            return;
        sceneName = scene.name;
        foreach (SceneObject root in scene.GetRootObjects())
            if (
                root.name == GroundName + sceneName
                && root.GetComponent<RVTComponent>() is { } ground
                && (root.activeInHierarchy || ground.m_Sleeping)
            )
            {
                m_RVTVolume = ground;
                SceneManager.ActiveSceneChanged += OnActiveSceneChanged;
                return;
            }
    }

    void OnActiveSceneChanged(Scene former, Scene active)
    {
        if (!m_RVTVolume.Exists())
            return;
        bool isActive = active.name == sceneName;
        if (!isActive)
            m_RVTVolume.Dispose();
        m_RVTVolume.sceneObject.SetActive(isActive);
        m_RVTVolume.Refresh();
    }

    void LeaveGround() => SceneManager.ActiveSceneChanged -= OnActiveSceneChanged;
}
