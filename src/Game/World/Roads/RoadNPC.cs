using Engine;

/// <summary>The way that somebody walks, from point to point, until it is exported to the game's data.</summary>
public sealed class RoadNPC : Component
{
    [Stored]
    int currentId;

    /// <summary>What new points are copies of.</summary>
    public SceneObject? roadPoint;

    /// <summary>For whoever works on the scene.</summary>
    public Engine.Object? lastPoint;

    /// <summary>What the way is called, and the name of its file.</summary>
    public string pathName = "";
    public string pathDataPath = "";
    public List<SceneObject> roadPoints = [];

    public override void Update()
    {
        foreach (SceneObject point in roadPoints)
            point.GetComponent<RoadPoint>()?.DrawEdge();
    }

    /// <summary>Adds a point that the way goes on to.</summary>
    public void AddRoadPoint(Vector3 position)
    {
        AddRoadPointNoSetEdge(position);
        if (roadPoints.Count > 1)
            RoadPoint.Link(roadPoints[^2], roadPoints[^1]);
    }

    public void AddRoadPointNoSetEdge(Vector3 position) =>
        roadPoints.Add(RoadPoint.Add(roadPoint!, transform, position, currentId++));

    /// <param name="id">Its number. Those that follow go on from there.</param>
    public void AddRoadPointNoSetEdge(Vector3 position, int id)
    {
        currentId = id;
        AddRoadPointNoSetEdge(position);
    }

    /// <summary>Links the points with these numbers.</summary>
    public void SetEdge(int index1, int index2)
    {
        if (Find(index1) is { } one && Find(index2) is { } other)
            RoadPoint.Link(one, other);
        else
            Debug.LogError("路点编辑，设置边未找到物体", this);
    }

    /// <summary>Takes a point out of the list. The others keep their numbers.</summary>
    public void DeleteRoadPoint(SceneObject roadPoint) => roadPoints.Remove(roadPoint);

    /// <summary>Writes the way into the game's data and has it converted. When that has succeeded, the object is no longer needed.</summary>
    public void ExportRoadNPC()
    {
        string file = "bin_data/chapter1/" + pathDataPath + ".roadnpc";
        PointExport.ExportPoint($"{Application.dataPath}/../game/{file}", roadPoints);
        if (PointExport.ExportExcel(pathName, file))
            DestroyImmediate(sceneObject);
        else
            Debug.LogError($"The way {pathName} was written, but not converted.", this);
    }

    public void ImportRoadNPC() { }

    SceneObject? Find(int id) => roadPoints.FindLast(point => point.GetComponent<RoadPoint>()?.id == id);
}
