/*
 * Checks the mesh that MeshRoad builds along a line of points, and the segments into which a road
 * is cut. addOneSubMesh fills the MeshRoadData of a fresh object with two vertices per section,
 * the left one at the even index and the right one at the odd index. cutRoad is called after it
 * and adds child objects with meshes of their own. RightEdge reads vertices back in world space,
 * so roads and segments can be compared wherever their objects are.
 */
using Engine;
using EngineTests;
using NimbraRenderer;
using NimbraRenderer.RVT;

namespace GroundTests;

public sealed class MeshRoadTests : EngineTest
{
    static readonly Vector3[] straightLine = [new(0f, 0f, 0f), new(10f, 0f, 0f), new(20f, 0f, 0f)];

    /// <summary>
    /// Leaving out the start or the end drops the section of that point. An open road has two
    /// triangles between adjacent sections, so 3 sections give 4. A closed road adds two from the
    /// last section to the first, which gives 6.
    /// </summary>
    [Theory]
    [InlineData(true, true, false, 3, 4)]
    [InlineData(true, true, true, 3, 6)]
    [InlineData(false, true, false, 2, 2)]
    [InlineData(false, false, false, 1, 0)]
    public void RoadMeshFollowsLine(bool isStart, bool isEnd, bool isCircle, int sections, int triangles)
    {
        MeshRoadData road = CreateRoad();
        BuildMesh(road, straightLine, isStart, isEnd, isCircle);

        Assert.Equal(2 * sections, road.mesh!.vertexCount);
        Assert.Equal(3 * triangles, road.mesh.triangles.Length);
        for (int i = 0; i < sections; i++)
        {
            Vector3 point = straightLine[isStart ? i : i + 1];
            // The first vertex is to the left in the direction of the road, slightly above the line.
            AssertClose(point + new Vector3(0f, 0.05f, 1f), road.mesh.vertices[2 * i]);
            AssertClose(point + new Vector3(0f, 0.05f, -1f), road.mesh.vertices[2 * i + 1]);
        }
        // Normals are checked for the complete open road alone. In the other cases the list is
        // empty, and Assert.All passes.
        Assert.All(triangles == 4 ? road.mesh.normals : [], normal => AssertClose(Vector3.up, normal));
    }

    [Theory]
    [InlineData(0f, 70f, 0f)]
    [InlineData(-90f, 0f, 0f)]
    [InlineData(20f, 30f, 40f)]
    public void RoadIsLevelForAnyObjectRotation(float x, float y, float z)
    {
        MeshRoadData road = CreateRoad();
        road.transform.SetPositionAndRotation(new(3f, 2f, 1f), Quaternion.Euler(x, y, z));
        // The points are in world space, whereas the mesh is relative to the object. The edge must
        // therefore come out at the same place as for an unrotated object at the origin.
        BuildMesh(road, straightLine, isStart: true, isEnd: true, isCircle: false);
        Vector3[] edge = RightEdge(road);
        for (int i = 0; i < straightLine.Length; i++)
            AssertClose(straightLine[i] + new Vector3(0f, 0.05f, -1f), edge[i]);
    }

    [Fact]
    public void RoadFadesInAndOut()
    {
        MeshRoadData road = CreateRoad();
        (road.fadeIn, road.fadeOut) = (4f, 12f);
        MeshRoad.addOneSubMesh(straightLine, road, false, false, true, true, true, 0f, default, Vector2.one, false);

        // Sections are added where the fades meet full opacity: at 4, and at 20 - 12 = 8.
        Assert.Equal([0f, 4f, 8f, 10f, 20f], road.currentPoints.Select(point => MathF.Round(point.x, 4)));
        Assert.Equal((1, 2), (road.fadeInEndIndex, road.fadeOutEndIndex));
        // The fade out is linear in the distance to the end: at x = 10, 10 of its 12 units are
        // left.
        float[] alphas = [0f, 1f, 1f, 10f / 12f, 0f];
        Assert.Equal(alphas, road.mesh!.colors.Where((_, i) => i % 2 == 0).Select(color => color.a), IsClose);
    }

    /// <summary>
    /// The road has a section exactly along z, and a section that is much longer than the maximum length of a segment.
    /// </summary>
    [Fact]
    public void SegmentsCoverWholeRoad()
    {
        Vector3[] line =
        [
            new(5f, 0f, 0f),
            new(5f, 0f, 30f),
            new(5f, 2f, 60f),
            new(15f, 2f, 75f),
            new(220f, 5f, 90f),
            new(225f, 5f, 97f),
        ];
        MeshRoadData road = CreateRoad();
        (road.fadeIn, road.fadeOut, road.tiling) = (6f, 6f, 50f);
        road.transform.position = new(3f, 1f, 2f);
        MeshRoad.addOneSubMesh(line, road, false, false, true, true, true, 0f, default, Vector2.one, false);

        MeshRoad.cutRoad(road, maxLength: 40f, minLength: 4f, maxDelta: 0.5f);
        // Moving the road after the cut shows that the segments follow it. Otherwise the edges
        // compared below would be 1 unit apart.
        road.transform.position += Vector3.up;

        MeshRoadData[] segments = [.. Children(road.transform).Select(child => child.GetComponent<MeshRoadData>()!)];
        Assert.All(segments, segment => Assert.Equal(RVTItemType.Road, segment.GetComponent<BakeToRVTComponent>()!.m_ItemType));
        Assert.Equal((0f, 0f), (segments[0].mesh!.colors[0].a, segments[^1].mesh!.colors[^1].a));
        Assert.All(segments[1..^1], segment => Assert.All(segment.mesh!.colors, color => Assert.Equal(1f, color.a)));
        float totalLength = 0f;
        for (int i = 0; i < segments.Length; i++)
        {
            Vector3[] edge = RightEdge(segments[i]);
            float length = Length(segments[i]);
            totalLength += length;
            // In a bend the right edge is shorter or longer than the line, so the range is wider
            // than the limits of 4 and 40 given to cutRoad.
            Assert.InRange(length, 1f, 42f);
            if (i == 0)
                continue;
            // Adjacent segments share their end points and texture coordinates.
            AssertClose(RightEdge(segments[i - 1])[^1], edge[0]);
            Assert.Equal(segments[i - 1].uvs[^1].y, segments[i].uvs[1].y, 0.01f);
        }
        Vector3[] roadEdge = RightEdge(road);
        Assert.Equal(Length(road), totalLength, 0.1f);
        AssertClose(roadEdge[0], RightEdge(segments[0])[0]);
        AssertClose(roadEdge[^1], RightEdge(segments[^1])[^1]);
    }

    [Fact]
    public void ClosedRoadHasNoGap()
    {
        MeshRoadData road = CreateRoad();
        (road.isCircle, road.tiling) = (true, 8f);
        Vector3[] corners = [new(0f, 0f, 0f), new(40f, 0f, 0f), new(40f, 0f, 40f), new(0f, 0f, 40f)];
        MeshRoad.addOneSubMesh(corners, road, true, false, true, true, true, 0f, default, Vector2.one, false);
        MeshRoad.cutRoad(road, maxLength: 25f, minLength: 4f, maxDelta: 0.5f);

        MeshRoadData[] segments = [.. Children(road.transform).Select(child => child.GetComponent<MeshRoadData>()!)];
        Assert.All([road, .. segments], segment => Assert.All(segment.mesh!.colors, color => Assert.Equal(1f, color.a)));
        // The line is 160 long. The right edge runs 1 unit outside the square and can reach 4 * 42
        // = 168, which the tolerance has to cover.
        Assert.Equal(160f, segments.Sum(segment => Length(segment)), 10f);
        for (int i = 0; i < segments.Length; i++)
        {
            // The first segment follows the last one, so the closing seam is checked as well.
            MeshRoadData next = segments[(i + 1) % segments.Length];
            AssertClose(RightEdge(segments[i])[^1], RightEdge(next)[0]);
            // The end is reduced by the tiling of 8, so an end at 16.5 fits a start at 0.5. The
            // start of the next segment must itself be below 8.
            Assert.Equal(next.uvs[1].y, segments[i].uvs[^1].y % 8f, 0.01f);
        }
    }

    /// <summary>
    /// The middle point is about 0.5 away from the line between its neighbours (10 / sqrt(401)), so
    /// it stays for a deviation of 0 and goes for 1.
    /// </summary>
    [Theory]
    [InlineData(0f, 3)]
    [InlineData(1f, 2)]
    public void NearlyStraightPointsAreRemoved(float deviation, int expectedCount) =>
        Assert.Equal(
            expectedCount,
            MeshRoad.reducedSurface([new(0f, 0f, 0f), new(10f, 0f, 0f), new(20f, 0f, 1f)], deviation).Count
        );

    static MeshRoadData CreateRoad() => new SceneObject("Road").AddComponent<MeshRoadData>();

    static void BuildMesh(MeshRoadData road, Vector3[] points, bool isStart, bool isEnd, bool isCircle) =>
        MeshRoad.addOneSubMesh(points, road, isCircle, false, isStart, isEnd, false, 0f, default, Vector2.one, false);

    /// <summary>Returns the right edge of a road in world space.</summary>
    static Vector3[] RightEdge(MeshRoadData road) =>
        [.. road.mesh!.vertices.Where((_, i) => i % 2 == 1).Select(road.transform.TransformPoint)];

    /// <summary>Returns the length of a road's right edge.</summary>
    static float Length(MeshRoadData road)
    {
        Vector3[] edge = RightEdge(road);
        // Zipping with the edge shifted by one pairs each point with its successor. A single point
        // gives 0.
        return edge.Zip(edge.Skip(1), Vector3.Distance).Sum();
    }

    static IEnumerable<Transform> Children(Transform parent) => Enumerable.Range(0, parent.childCount).Select(parent.GetChild);

    static bool IsClose(float a, float b) => MathF.Abs(a - b) < 0.001f;

    static void AssertClose(Vector3 expected, Vector3 actual) => Assert.InRange(Vector3.Distance(expected, actual), 0f, 0.01f);
}
