using Engine;

/// <summary>Points that are linked freely. Each has its place in the list for its number.</summary>
public sealed class RoadNetwork : Component
{
    /// <summary>What new points are copies of.</summary>
    public SceneObject? roadPoint;
    public List<SceneObject> roadPoints = [];

    public override void Update()
    {
        foreach (SceneObject point in roadPoints)
            point.GetComponent<RoadPoint>()?.DrawEdge();
    }

    /// <param name="position">Where it is, seen from this object.</param>
    public void AddRoadPoint(Vector3 position) =>
        roadPoints.Add(RoadPoint.Add(roadPoint!, transform, position, roadPoints.Count));

    /// <summary>Takes a point out of the list. Those behind it get other numbers.</summary>
    public void DeleteRoadPoint(SceneObject roadPoint)
    {
        roadPoints.Remove(roadPoint);
        for (int i = 0; i < roadPoints.Count; i++)
            roadPoints[i].GetComponent<RoadPoint>()?.SetID(i);
    }
}
