using Engine;
using NimbraRenderer;

/// <summary>
/// Lets a part of the terrain move. Its material must use the shader "Objects/Ground", which then uses coordinates relative to
/// the parent object. The terrain tiles of the scene are moved as well.
/// </summary>
public sealed class MovableTerrainComponent : Component
{
    static readonly int enableRelativeCoord = Shader.PropertyToID("_EnableRelativeCoord");
    static readonly int relativeOriginal = Shader.PropertyToID("_RelativeOriginal");

    Material? m_Material;
    Transform? m_Parent;
    DetailSceneRVT? m_RVTVolume;
    Vector3 m_StartPosition;

    /// <summary>The object with the terrain tiles of the scene. It is found by its name.</summary>
    [NotStored]
    public SceneObject? RVTVolume;

    public override void Start()
    {
        if (GetComponent<MeshRenderer>()?.material is { } material)
        {
            m_Material = material;
            m_Material.SetFloat(enableRelativeCoord, 1f);
            m_Parent = transform.parent;
        }
        string name = "RVTVolume-" + sceneObject.scene!.name;
        RVTVolume = Array.FindLast(sceneObject.scene.GetRootObjects(), root => root.name == name);
        m_RVTVolume = RVTVolume?.GetComponent<DetailSceneRVT>();
        m_StartPosition = transform.position;
    }

    public override void Update()
    {
        if (m_Material.Exists())
            m_Material.SetVector(relativeOriginal, new(m_Parent.Exists() ? m_Parent.position : Vector3.zero, 1f));
        if (!m_RVTVolume.Exists())
            return;
        Vector3 way = transform.position - m_StartPosition;
        m_RVTVolume.SetParentOffset(way.x, way.y, way.z);
    }
}
