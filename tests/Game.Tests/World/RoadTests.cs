using Engine;
using EngineTests;
using Tests;

namespace GameTests.World;

public sealed class RoadTests : EngineTest
{
    readonly SceneObject template;

    public RoadTests()
    {
        template = new("point");
        template.AddComponent<RoadPoint>();
    }

    RoadNPC Way(params Vector3[] points)
    {
        RoadNPC way = new SceneObject("way").AddComponent<RoadNPC>();
        way.roadPoint = template;
        foreach (Vector3 point in points)
            way.AddRoadPoint(point);
        return way;
    }

    static RoadPoint Point(SceneObject point) => point.GetComponent<RoadPoint>()!;

    static int[] Ids(List<SceneObject> points) => [.. points.Select(point => Point(point).id)];

    [Fact]
    public void AWayIsWrittenPointByPoint()
    {
        using var folder = new TempFolder();
        foreach (
            Vector3[] points in (Vector3[][])
                [
                    [],
                    [new(4f, 5f, 6f)],
                    [new(1f, 0f, 2f), new(3f, 0f, 4f), new(-5f, 1f, 0f)],
                ]
        )
        {
            string file = folder["way.roadnpc"];
            PointExport.ExportPoint(file, Way(points).roadPoints);
            using var read = new BinaryReader(File.OpenRead(file));
            Assert.Equal(4 + 12 * points.Length, read.BaseStream.Length);
            Assert.Equal((uint)points.Length, read.ReadUInt32());
            foreach (Vector3 point in points)
                Assert.Equal((-point.x, point.y, point.z), (read.ReadSingle(), read.ReadSingle(), read.ReadSingle()));
        }
    }

    [Fact]
    public void PointsOfAWayAreLinkedInTurnAndKeepTheirNumbers()
    {
        RoadNPC way = Way(Vector3.zero, Vector3.right, Vector3.up);
        List<SceneObject> points = way.roadPoints;
        Assert.Equal([points[1]], Point(points[0]).edges);
        Assert.Equal([points[0], points[2]], Point(points[1]).edges);
        way.SetEdge(2, 2);
        way.SetEdge(2, 0);
        way.SetEdge(0, 2);
        Assert.Equal([points[1], points[0]], Point(points[2]).edges);
        way.SetEdge(0, 5);
        Assert.Equal("路点编辑，设置边未找到物体", TakeProblem());

        Engine.Object.Destroy(points[0]);
        Frame.Run(0.0);
        Assert.Equal([1, 2], Ids(points));
        Assert.Equal([points[1]], Point(points[0]).edges);
        way.AddRoadPointNoSetEdge(Vector3.one, 10);
        way.AddRoadPointNoSetEdge(Vector3.one);
        Assert.Equal([1, 2, 10, 11], Ids(points));
    }

    [Fact]
    public void PointsOfANetworkAreNumberedByTheirPlaces()
    {
        RoadNetwork network = new SceneObject("roads").AddComponent<RoadNetwork>();
        network.roadPoint = template;
        for (int i = 0; i < 3; i++)
            network.AddRoadPoint(new(i, 0f, 0f));
        Engine.Object.Destroy(network.roadPoints[0]);
        Frame.Run(0.0);
        Assert.Equal([0, 1], Ids(network.roadPoints));
        Assert.Equal(1f, network.roadPoints[0].transform.localPosition.x);
    }
}
