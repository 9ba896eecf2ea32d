using Engine;

/// <summary>A point of a road or of somebody's way, and where one can go on from there.</summary>
public sealed class RoadPoint : Component
{
    public int id;

    /// <summary>How far above the points their lines are drawn.</summary>
    public Vector3 temp = new(0f, 0.5f, 0f);

    /// <summary>The neighbouring points.</summary>
    public List<SceneObject> edges = [];

    public void SetEdge(SceneObject roadPoint)
    {
        if (roadPoint != sceneObject && !edges.Contains(roadPoint))
            edges.Add(roadPoint);
    }

    public void OnDeleteEdge(SceneObject roadPoint) => edges.Remove(roadPoint);

    public void SetID(int id) => this.id = id;

    /// <summary>Shows the lines to the neighbours for one frame.</summary>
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

    /// <summary>Makes two points neighbours.</summary>
    internal static void Link(SceneObject one, SceneObject other)
    {
        one.GetComponent<RoadPoint>()!.SetEdge(other);
        other.GetComponent<RoadPoint>()!.SetEdge(one);
    }

    /// <summary>A new point below its road.</summary>
    internal static SceneObject Add(SceneObject template, Transform road, Vector3 position, int id)
    {
        SceneObject point = Engine.Object.Instantiate(template, position, Quaternion.identity, road);
        point.tag = "EditorOnly";
        point.transform.localPosition = position;
        point.GetComponent<RoadPoint>()!.SetID(id);
        return point;
    }
}
