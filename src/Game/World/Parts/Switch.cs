using Engine;

/// <summary>Activates one of four objects and deactivates the others.</summary>
public sealed class Switch : Component
{
    public enum Test
    {
        One = 0,
        Two = 1,
        Three = 2,
        Four = 3,
    }

    public List<SceneObject> m_Objs = [];
    public Test m_Enable;

    public override void Update()
    {
        for (int i = 0; i <= (int)Test.Four; i++)
            m_Objs[i].SetActive(i == (int)m_Enable);
    }
}
