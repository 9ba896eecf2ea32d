/*
 * Builds roads from a template point and checks their exported bytes, the links between neighbors
 * and the numbering of points. The two kinds of road differ when a point is destroyed: points of a
 * RoadNPC keep their ids, while those of a RoadNetwork are renumbered to match their indices.
 */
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

    /// <summary>
    /// The template has to be assigned before points are added. Calling this without arguments
    /// gives an empty road, which the export test uses.
    /// </summary>
    RoadNPC CreateRoad(params Vector3[] points)
    {
        RoadNPC road = new SceneObject("way").AddComponent<RoadNPC>();
        road.roadPoint = template;
        foreach (Vector3 point in points)
            road.AddRoadPoint(point);
        return road;
    }

    static RoadPoint GetRoadPoint(SceneObject point) => point.GetComponent<RoadPoint>()!;

    static int[] GetIds(List<SceneObject> points) => [.. points.Select(point => GetRoadPoint(point).id)];

    [Fact]
    public void RoadPointsAreExportedInOrder()
    {
        using var folder = new TempDirectory();
        foreach (
            Vector3[] points in (Vector3[][])
                [
                    [],
                    [new(4f, 5f, 6f)],
                    [new(1f, 0f, 2f), new(3f, 0f, 4f), new(-5f, 1f, 0f)],
                ]
        )
        {
            // Each case overwrites the same file, so the length check also detects bytes left over
            // from a previous export. The reader is closed at the end of each pass, before the
            // next export.
            string file = folder["way.roadnpc"];
            PointExport.ExportPoint(file, CreateRoad(points).roadPoints);
            using var reader = new BinaryReader(File.OpenRead(file));
            // A count of 4 bytes is followed by three floats of 4 bytes per point: three points
            // take 4 + 36 = 40 bytes.
            Assert.Equal(4 + 12 * points.Length, reader.BaseStream.Length);
            Assert.Equal((uint)points.Length, reader.ReadUInt32());
            // The x coordinate is stored with its sign reversed, so (4, 5, 6) is read as (-4, 5,
            // 6). The tuple is evaluated from left to right, which matches the order in the file.
            foreach (Vector3 point in points)
                Assert.Equal((-point.x, point.y, point.z), (reader.ReadSingle(), reader.ReadSingle(), reader.ReadSingle()));
        }
    }

    [Fact]
    public void RoadPointsAreLinkedInOrderAndKeepIds()
    {
        RoadNPC road = CreateRoad(Vector3.zero, Vector3.right, Vector3.up);
        List<SceneObject> points = road.roadPoints;
        Assert.Equal([points[1]], GetRoadPoint(points[0]).edges);
        Assert.Equal([points[0], points[2]], GetRoadPoint(points[1]).edges);
        // Linking a point to itself has no effect, and linking 2 and 0 from both sides must add
        // only one edge to point 2.
        road.SetEdge(2, 2);
        road.SetEdge(2, 0);
        road.SetEdge(0, 2);
        Assert.Equal([points[1], points[0]], GetRoadPoint(points[2]).edges);
        road.SetEdge(0, 5);
        Assert.Equal("路点编辑，设置边未找到物体", TakeProblem());

        Engine.Object.Destroy(points[0]);
        // Destroyed objects disappear only when a frame runs. The list then shrinks in place, so
        // index 0 now holds the point with id 1, which has also lost its edge to the destroyed
        // point.
        Frame.Run(0.0);
        Assert.Equal([1, 2], GetIds(points));
        Assert.Equal([points[1]], GetRoadPoint(points[0]).edges);
        road.AddRoadPointNoSetEdge(Vector3.one, 10);
        // Without an explicit id, numbering continues after the 10 that was just used.
        road.AddRoadPointNoSetEdge(Vector3.one);
        Assert.Equal([1, 2, 10, 11], GetIds(points));
    }

    [Fact]
    public void NetworkPointIdsFollowTheirIndices()
    {
        RoadNetwork network = new SceneObject("roads").AddComponent<RoadNetwork>();
        network.roadPoint = template;
        for (int i = 0; i < 3; i++)
            network.AddRoadPoint(new(i, 0f, 0f));
        Engine.Object.Destroy(network.roadPoints[0]);
        Frame.Run(0.0);
        Assert.Equal([0, 1], GetIds(network.roadPoints));
        // The remaining first point is the former second one, which proves that its id was changed
        // from 1 to 0.
        Assert.Equal(1f, network.roadPoints[0].transform.localPosition.x);
    }
}
