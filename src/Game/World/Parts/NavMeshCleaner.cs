using Engine;

/// <summary>Tells the tool that makes a navigation mesh which parts of it can be reached.</summary>
public sealed class NavMeshCleaner : Component
{
    public List<Vector3> m_WalkablePoint = [];
    public float m_Height = 1f;
    public float m_Offset;
    public int m_MidLayerCount = 3;
}
