using Engine;

/// <summary>A network of linked points. The ID of each point is its index in the list.</summary>
public sealed class RoadNetwork : Component
{
    /// <summary>The object from which new points are copied.</summary>
    public SceneObject? roadPoint;
    public List<SceneObject> roadPoints = [];

    public override void Update()
    {
        foreach (SceneObject point in roadPoints)
            point.GetComponent<RoadPoint>()?.DrawEdge();
    }

    /// <summary>Adds a point without links.</summary>
    /// <param name="position">The position relative to this object.</param>
    public void AddRoadPoint(Vector3 position) =>
        roadPoints.Add(RoadPoint.Create(roadPoint!, transform, position, roadPoints.Count));

    /// <summary>Removes a point from the list. The IDs of the following points change.</summary>
    public void DeleteRoadPoint(SceneObject roadPoint)
    {
        roadPoints.Remove(roadPoint);
        for (int i = 0; i < roadPoints.Count; i++)
            roadPoints[i].GetComponent<RoadPoint>()?.SetID(i);
    }
}
