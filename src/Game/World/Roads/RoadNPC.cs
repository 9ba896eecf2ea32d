using Engine;

/// <summary>The path of a character. It is edited point by point and then exported to the game data.</summary>
public sealed class RoadNPC : Component
{
    [Stored]
    int currentId;

    /// <summary>The object from which new points are copied.</summary>
    public SceneObject? roadPoint;

    /// <summary>Not used by the client. Authoring tools can store an object here.</summary>
    public Engine.Object? lastPoint;

    public string pathName = "";

    /// <summary>The name of the data file without its extension.</summary>
    public string pathDataPath = "";
    public List<SceneObject> roadPoints = [];

    public override void Update()
    {
        foreach (SceneObject point in roadPoints)
            point.GetComponent<RoadPoint>()?.DrawEdge();
    }

    /// <summary>Adds a point and links it with the previous one.</summary>
    public void AddRoadPoint(Vector3 position)
    {
        AddRoadPointNoSetEdge(position);
        if (roadPoints.Count > 1)
            RoadPoint.Link(roadPoints[^2], roadPoints[^1]);
    }

    public void AddRoadPointNoSetEdge(Vector3 position) =>
        roadPoints.Add(RoadPoint.Create(roadPoint!, transform, position, currentId++));

    /// <summary>Adds a point without links.</summary>
    /// <param name="id">The ID of the point. The following points get the next IDs.</param>
    public void AddRoadPointNoSetEdge(Vector3 position, int id)
    {
        currentId = id;
        AddRoadPointNoSetEdge(position);
    }

    /// <summary>Links the points with the given IDs.</summary>
    public void SetEdge(int index1, int index2)
    {
        if (Find(index1) is { } first && Find(index2) is { } second)
            RoadPoint.Link(first, second);
        else
            Debug.LogError("路点编辑，设置边未找到物体", this);
    }

    /// <summary>Removes a point from the list. The other points keep their IDs.</summary>
    public void DeleteRoadPoint(SceneObject roadPoint) => roadPoints.Remove(roadPoint);

    /// <summary>Exports the path to the game data and converts it. If this succeeds, the object is destroyed.</summary>
    public void ExportRoadNPC()
    {
        string file = "bin_data/chapter1/" + pathDataPath + ".roadnpc";
        PointExport.ExportPoint($"{Application.dataPath}/../game/{file}", roadPoints);
        if (PointExport.ExportExcel(pathName, file))
            DestroyImmediate(sceneObject);
        else
            Debug.LogError($"The path {pathName} was exported, but could not be converted.", this);
    }

    public void ImportRoadNPC() { }

    SceneObject? Find(int id) => roadPoints.FindLast(point => point.GetComponent<RoadPoint>()?.id == id);
}
