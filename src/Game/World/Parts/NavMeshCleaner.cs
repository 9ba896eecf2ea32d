using Engine;

/// <summary>Stores walkable points for authoring tools that clean up navigation meshes. The client does not use them.</summary>
public sealed class NavMeshCleaner : Component
{
    public List<Vector3> m_WalkablePoint = [];
    public float m_Height = 1f;
    public float m_Offset;
    public int m_MidLayerCount = 3;
}
