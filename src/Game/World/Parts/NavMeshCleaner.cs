using Engine;

/// <summary>Tells the tool that creates navigation meshes which parts of a mesh can be reached.</summary>
public sealed class NavMeshCleaner : Component
{
    public List<Vector3> m_WalkablePoint = [];
    public float m_Height = 1f;
    public float m_Offset;
    public int m_MidLayerCount = 3;
}
