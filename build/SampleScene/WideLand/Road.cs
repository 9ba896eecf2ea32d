using Engine;
using Engine.Tweens;
using NimbraRenderer;
using SampleScene.Places;

namespace SampleScene.WideLand;

/// <summary>A country road from the south over a pass to the east. It is painted into the terrain in segments.</summary>
sealed class Road
{
    const float Width = 5.5f;

    /// <summary>The distance between the points of the center line.</summary>
    const float Step = 6f;

    /// <summary>The number of points on both sides over which the height is averaged.</summary>
    const int Smoothing = 12;

    static readonly Vector2[] corners =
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

    readonly Vector3[] line;

    /// <summary>Calculates the course of the road and levels the terrain below it.</summary>
    public Road(Relief relief)
    {
        Vector2[] places = [.. Places().Where(place => place.x is > 0f and < Relief.Size && place.y is > 0f and < Relief.Size)];
        float[] ground = Array.ConvertAll(places, place => MathF.Max(relief.Height(place.x, place.y), Relief.WaterLevel + 1.5f));
        line = new Vector3[places.Length];
        for (int i = 0; i < line.Length; i++)
        {
            float height = ground[Math.Max(i - Smoothing, 0)..Math.Min(i + Smoothing + 1, line.Length)].Average();
            line[i] = new(places[i].x, height, places[i].y);
        }
        relief.Level(line.Zip(line.Skip(1), Between).SelectMany(points => points), Width * 0.6f, 12f);
    }

    public float DistanceTo(float x, float z) => line.Min(point => (new Vector2(point.x, point.z) - new Vector2(x, z)).magnitude);

    /// <summary>Adds the road to the terrain.</summary>
    public void Build(Placing placing, Material material)
    {
        SceneObject whole = placing.Root("Road");
        MeshRoadData road = whole.AddComponent<MeshRoadData>();
        (road.width, road.roadMat) = (Width, material);
        (road.fadeIn, road.fadeOut) = (20f, 20f);
        road.tiling = MathF.Round(MeshRoad.getRoadLength(line) / Width);
        MeshRoad.addOneSubMesh(line, road, false, false, true, true, true, 0f, default, Vector2.one, cut: true);
        MeshRoad.cutRoad(road, maxLength: 100f, minLength: 15f, maxDelta: 1f);
        for (int i = 0; i < whole.transform.childCount; i++)
        {
            Transform piece = whole.transform.GetChild(i);
            Mesh mesh = piece.GetComponent<MeshFilter>()!.sharedMesh!;
            piece.name = mesh.name = $"Road{i}";
            placing.Meshes.Add(mesh);
            Engine.Object.DestroyImmediate(piece.GetComponent<MeshRoadData>());
        }
        // Only the segments are needed.
        Engine.Object.DestroyImmediate(road);
        Engine.Object.DestroyImmediate(whole.GetComponent<MeshRenderer>());
        Engine.Object.DestroyImmediate(whole.GetComponent<MeshFilter>());
    }

    /// <summary>Returns the points of the center line, with rounded corners.</summary>
    static IEnumerable<Vector2> Places()
    {
        var path = new PointPath([.. corners.Select(corner => new Vector3(corner.x, 0f, corner.y))], PathKind.CatmullRom);
        for (float way = 0f; way < path.length; way += Step)
        {
            Vector3 place = path.At(way / path.length, out _);
            yield return new(place.x, place.z);
        }
    }

    static IEnumerable<Vector3> Between(Vector3 from, Vector3 to)
    {
        for (float t = 0f; t < 1f; t += 1f / Step)
            yield return Vector3.Lerp(from, to, t);
    }
}
