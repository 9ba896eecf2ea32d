using Engine;

/// <summary>A point of a road or path, with links to its neighbors.</summary>
public sealed class RoadPoint : Component
{
    public int id;

    /// <summary>The offset of the connecting lines from the points.</summary>
    public Vector3 temp = new(0f, 0.5f, 0f);

    /// <summary>The linked points.</summary>
    public List<SceneObject> edges = [];

    public void SetEdge(SceneObject roadPoint)
    {
        if (roadPoint != sceneObject && !edges.Contains(roadPoint))
            edges.Add(roadPoint);
    }

    public void OnDeleteEdge(SceneObject roadPoint) => edges.Remove(roadPoint);

    public void SetID(int id) => this.id = id;

    /// <summary>Draws the lines to the linked points for one frame.</summary>
    public void DrawEdge()
    {
        Vector3 from = transform.position + temp;
        foreach (SceneObject edge in edges)
            if (edge.Exists())
                RoadLines.Draw(from, edge.transform.position + temp);
    }

    public override void OnDestroy()
    {
        foreach (SceneObject edge in edges)
            edge.GetComponent<RoadPoint>()?.OnDeleteEdge(sceneObject);
        sceneObject.GetComponentInParent<RoadNetwork>()?.DeleteRoadPoint(sceneObject);
        sceneObject.GetComponentInParent<RoadNPC>()?.DeleteRoadPoint(sceneObject);
    }

    /// <summary>Links two points with each other.</summary>
    internal static void Link(SceneObject first, SceneObject second)
    {
        first.GetComponent<RoadPoint>()!.SetEdge(second);
        second.GetComponent<RoadPoint>()!.SetEdge(first);
    }

    /// <summary>Creates a point as a child of its road.</summary>
    internal static SceneObject Create(SceneObject template, Transform road, Vector3 position, int id)
    {
        SceneObject point = Engine.Object.Instantiate(template, position, Quaternion.identity, road);
        point.tag = "EditorOnly";
        point.transform.localPosition = position;
        point.GetComponent<RoadPoint>()!.SetID(id);
        return point;
    }
}
