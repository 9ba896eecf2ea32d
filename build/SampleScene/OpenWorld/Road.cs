using Engine;
using Engine.Tweens;
using NimbraRenderer;
using SampleScene.Scenery;

namespace SampleScene.OpenWorld;

/// <summary>A country road from the south over a pass to the east. It is painted into the terrain in segments.</summary>
sealed class Road
{
    const float Width = 5.5f;

    /// <summary>The distance between the points of the center line.</summary>
    const float PointDistance = 6f;

    /// <summary>The number of previous and of following points over which the height of a point is averaged.</summary>
    const int Smoothing = 12;

    static readonly Vector2[] routePoints =
    [
        new(1420f, -60f),
        new(1400f, 60f),
        new(1300f, 210f),
        new(1180f, 330f),
        new(1090f, 460f),
        new(1030f, 600f),
        new(1040f, 760f),
        new(1090f, 900f),
        new(1200f, 1010f),
        new(1330f, 1050f),
        new(1420f, 1140f),
        new(1400f, 1270f),
        new(1470f, 1380f),
        new(1610f, 1420f),
        new(1730f, 1520f),
        new(1880f, 1560f),
        new(2000f, 1640f),
        new(2110f, 1700f),
    ];

    readonly Vector3[] centerLine;

    /// <summary>Calculates the course of the road and levels the terrain below it.</summary>
    public Road(Relief relief)
    {
        Vector2[] points =
        [
            .. GetPoints().Where(point => point.x is > 0f and < Relief.Size && point.y is > 0f and < Relief.Size),
        ];
        float[] terrainHeights = Array.ConvertAll(
            points,
            point => MathF.Max(relief.GetHeight(point.x, point.y), Relief.WaterLevel + 1.5f)
        );
        centerLine = new Vector3[points.Length];
        for (int i = 0; i < centerLine.Length; i++)
        {
            float height = terrainHeights[Math.Max(i - Smoothing, 0)..Math.Min(i + Smoothing + 1, centerLine.Length)].Average();
            centerLine[i] = new(points[i].x, height, points[i].y);
        }
        relief.Level(centerLine.Zip(centerLine.Skip(1), Interpolate).SelectMany(points => points), Width * 0.6f, 12f);
    }

    public float GetDistance(float x, float z) =>
        centerLine.Min(point => (new Vector2(point.x, point.z) - new Vector2(x, z)).magnitude);

    /// <summary>Adds the road to the terrain.</summary>
    public void Build(SceneBuilder builder, Material material)
    {
        SceneObject roadObject = builder.AddRoot("Road");
        MeshRoadData road = roadObject.AddComponent<MeshRoadData>();
        (road.width, road.roadMat) = (Width, material);
        (road.fadeIn, road.fadeOut) = (20f, 20f);
        road.tiling = MathF.Round(MeshRoad.getRoadLength(centerLine) / Width);
        MeshRoad.addOneSubMesh(centerLine, road, false, false, true, true, true, 0f, default, Vector2.one, cut: true);
        MeshRoad.cutRoad(road, maxLength: 100f, minLength: 15f, maxDelta: 1f);
        for (int i = 0; i < roadObject.transform.childCount; i++)
        {
            Transform segment = roadObject.transform.GetChild(i);
            Mesh mesh = segment.GetComponent<MeshFilter>()!.sharedMesh!;
            segment.name = mesh.name = $"Road{i}";
            builder.Meshes.Add(mesh);
            Engine.Object.DestroyImmediate(segment.GetComponent<MeshRoadData>());
        }
        // Only the segments are needed.
        Engine.Object.DestroyImmediate(road);
        Engine.Object.DestroyImmediate(roadObject.GetComponent<MeshRenderer>());
        Engine.Object.DestroyImmediate(roadObject.GetComponent<MeshFilter>());
    }

    /// <summary>Returns the points of the center line, with rounded corners.</summary>
    static IEnumerable<Vector2> GetPoints()
    {
        var path = new PointPath([.. routePoints.Select(corner => new Vector3(corner.x, 0f, corner.y))], PathKind.CatmullRom);
        for (float distance = 0f; distance < path.length; distance += PointDistance)
        {
            Vector3 point = path.GetPosition(distance / path.length, out _);
            yield return new(point.x, point.z);
        }
    }

    static IEnumerable<Vector3> Interpolate(Vector3 start, Vector3 end)
    {
        for (float t = 0f; t < 1f; t += 1f / PointDistance)
            yield return Vector3.Lerp(start, end, t);
    }
}
