/*
 * Tests Surface directly, without units or scripts. A query runs in a fixed order: FindNearest
 * turns a position into a polygon and a point on it, FindCorridor lists the polygons between two
 * of these, and Straighten reduces that list to corner points. MoveAlong is separate and slides a
 * point over the surface. The expected values come from JSON files beside the tiles; the other two
 * tests walk over the polygons themselves or damage the tile data.
 */
using System.Runtime.InteropServices;
using System.Text.Json;
using Engine;
using Modules.NavMesh.Surfaces;

namespace Modules.Tests.NavMesh;

/// <summary>
/// Compares paths on the obstacle courses with those that Detour finds. courses.cpp creates the courses and the expected
/// results.
/// </summary>
public class SurfaceTests
{
    static readonly Vector3 searchExtents = new(10f, 10f, 10f);

    [Theory]
    [InlineData("blocks")]
    [InlineData("hills")]
    [InlineData("floors")]
    public void PathsMatchThoseOfDetour(string course)
    {
        var surface = Surface.Load(File.ReadAllBytes(Course.GetPath(course + ".tiles")));
        using var document = JsonDocument.Parse(File.ReadAllText(Course.GetPath(course + ".json")));
        List<Polygon> corridor = [];
        List<Vector3> path = [];
        int count = 0;
        foreach (JsonElement expected in document.RootElement.EnumerateArray())
        {
            string caseName = $"{course} {count++}";
            // The filter has to match the one behind the expected result, because it decides which
            // polygons can be the nearest and which the path may cross.
            var filter = new QueryFilter((ushort)expected.GetProperty("include").GetInt32(), 0);
            var (first, start) = surface.FindNearest(ReadVector(expected, "from"), searchExtents, filter)!.Value;
            var (last, end) = surface.FindNearest(ReadVector(expected, "to"), searchExtents, filter)!.Value;
            AssertNear(ReadVector(expected, "start"), start, caseName);
            AssertNear(ReadVector(expected, "end"), end, caseName);

            // Both lists are reused for all cases, so the two methods must replace old content and
            // not append to it.
            surface.FindCorridor(first, last, start, end, filter, corridor);
            Surface.Straighten(start, end, corridor, path);
            // If the goal cannot be reached, the corridor ends at another polygon than the one
            // searched for, which is how callers recognize a partial path.
            Assert.Equal(expected.GetProperty("partial").GetBoolean(), corridor[^1] != last);
            var points = expected.GetProperty("way").EnumerateArray().Select(ReadVector).ToList();
            Assert.True(
                points.Count == path.Count,
                $"{caseName}: {string.Join(' ', path)} instead of {string.Join(' ', points)}"
            );
            for (int i = 0; i < points.Count; i++)
                AssertNear(points[i], path[i], caseName);

            var (polygon, moved) = surface.MoveAlong(first, start, ReadVector(expected, "target"), filter);
            AssertNear(ReadVector(expected, "moved"), moved, caseName);
            // Only some cases have a height. It is read from the polygon that MoveAlong returned,
            // so a wrong polygon is noticed even if the position is right.
            if (expected.TryGetProperty("height", out JsonElement height))
                Assert.Equal(height.GetSingle(), polygon.GetHeight(moved), 1e-3f);
        }
        // An empty or shortened JSON file would otherwise pass without comparing anything.
        Assert.True(count > 50);
    }

    static void AssertNear(Vector3 expected, Vector3 actual, string caseName) =>
        Assert.True((expected - actual).magnitude < 1e-3f, $"{caseName}: {actual} instead of {expected}");

    static Vector3 ReadVector(JsonElement element, string name) => ReadVector(element.GetProperty(name));

    static Vector3 ReadVector(JsonElement point) => new(point[0].GetSingle(), point[1].GetSingle(), point[2].GetSingle());

    /// <summary>
    /// Due to rounding, a point on the line between two polygons can be outside both. Units must still be able to move there.
    /// </summary>
    [Fact]
    public void UnitsCanMoveToLinesBetweenPolygons()
    {
        var surface = Surface.Load(File.ReadAllBytes(Course.GetPath("hills.tiles")));
        var (first, _) = surface.FindNearest(new(20f, 2f, 20f), searchExtents, QueryFilter.Any)!.Value;
        List<Polygon> polygons = [first];
        // The list grows during the loop, so this visits everything that links can reach from the
        // first polygon. A foreach would throw as soon as the list changes.
        for (int i = 0; i < polygons.Count; i++)
        {
            Polygon polygon = polygons[i];
            polygons.AddRange(polygon.Links.Select(link => link.To).Distinct().Except(polygons).ToList());
            Vector3 center = polygon.Vertices.Aggregate((a, b) => a + b) / polygon.Vertices.Length;
            foreach (Link link in polygon.Links)
            {
                // The remainder closes the outline: with four vertices, edge 3 runs from vertex 3
                // to vertex 0.
                Vector3 a = polygon.Vertices[link.Edge],
                    b = polygon.Vertices[(link.Edge + 1) % polygon.Vertices.Length];
                // 1 to 49 leaves out the two corners, where further polygons can meet.
                for (int k = 1; k < 50; k++)
                {
                    var position = Vector3.Lerp(a, b, k / 50f);
                    AssertNear(position, surface.MoveAlong(polygon, center, position, QueryFilter.Any).Position, "on a line");
                }
            }
        }
        Assert.True(polygons.Count > 50);
    }

    /// <summary>With truncated or changed data, the load must throw an exception or return a usable surface.</summary>
    [Fact]
    public void DamagedTilesThrowOrGiveUsableSurface()
    {
        byte[] original = File.ReadAllBytes(Course.GetPath("floors.tiles"));
        for (int length = 0; length < original.Length; length += 97)
            Assert.Throws<InvalidDataException>(() => Surface.Load(original.AsSpan(0, length)));
        // The fixed seed makes a failure repeatable.
        var random = new System.Random(5);
        List<Polygon> corridor = [];
        for (int i = 0; i < 2000; i++)
        {
            byte[] damaged = [.. original];
            // The first 12 bytes stay intact, so that the damage gets past the check of the magic
            // and version and reaches the content.
            int offset = random.Next(12, original.Length);
            damaged[offset] = (byte)random.Next(256);
            // Every other round overwrites the aligned four bytes around the offset, such as 28 to
            // 31 for 30, because a single random byte rarely gives an infinite coordinate.
            if (i % 2 == 0)
                MemoryMarshal.Write(damaged.AsSpan(offset & ~3), float.PositiveInfinity);
            try
            {
                var surface = Surface.Load(damaged);
                // The patterns also test for null, so a surface without a polygon near one of the
                // points counts as usable and skips the path search.
                if (
                    surface.FindNearest(new(9f, 0f, 9f), searchExtents, QueryFilter.Any) is var (first, start)
                    && surface.FindNearest(new(30f, 0f, 30f), searchExtents, QueryFilter.Any) is var (last, end)
                )
                {
                    surface.FindCorridor(first, last, start, end, QueryFilter.Any, corridor);
                    Surface.Straighten(start, end, corridor, []);
                }
            }
            catch (InvalidDataException) { }
        }
    }
}
