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
    static readonly Vector3 reach = new(10f, 10f, 10f);

    [Theory]
    [InlineData("blocks")]
    [InlineData("hills")]
    [InlineData("floors")]
    public void AnswersAsDetourDoes(string course)
    {
        var surface = Surface.Load(File.ReadAllBytes(Course.PathOf(course + ".tiles")));
        using var answers = JsonDocument.Parse(File.ReadAllText(Course.PathOf(course + ".json")));
        List<Polygon> corridor = [];
        List<Vector3> way = [];
        int number = 0;
        foreach (JsonElement answer in answers.RootElement.EnumerateArray())
        {
            string which = $"{course} {number++}";
            var filter = new QueryFilter((ushort)answer.GetProperty("include").GetInt32(), 0);
            var (first, start) = surface.FindNearest(Point(answer, "from"), reach, filter)!.Value;
            var (last, end) = surface.FindNearest(Point(answer, "to"), reach, filter)!.Value;
            Same(Point(answer, "start"), start, which);
            Same(Point(answer, "end"), end, which);

            surface.FindCorridor(first, last, start, end, filter, corridor);
            Surface.Straighten(start, end, corridor, way);
            Assert.Equal(answer.GetProperty("partial").GetBoolean(), corridor[^1] != last);
            var points = answer.GetProperty("way").EnumerateArray().Select(Point).ToList();
            Assert.True(points.Count == way.Count, $"{which}: {string.Join(' ', way)} instead of {string.Join(' ', points)}");
            for (int i = 0; i < points.Count; i++)
                Same(points[i], way[i], which);

            var (polygon, moved) = surface.MoveAlong(first, start, Point(answer, "target"), filter);
            Same(Point(answer, "moved"), moved, which);
            if (answer.TryGetProperty("height", out JsonElement height))
                Assert.Equal(height.GetSingle(), polygon.GetHeight(moved), 1e-3f);
        }
        Assert.True(number > 50);
    }

    static void Same(Vector3 expected, Vector3 actual, string which) =>
        Assert.True((expected - actual).magnitude < 1e-3f, $"{which}: {actual} instead of {expected}");

    static Vector3 Point(JsonElement answer, string name) => Point(answer.GetProperty(name));

    static Vector3 Point(JsonElement point) => new(point[0].GetSingle(), point[1].GetSingle(), point[2].GetSingle());

    /// <summary>
    /// Due to rounding, a point on the line between two polygons can be outside both. Units must still be able to move there.
    /// </summary>
    [Fact]
    public void UnitsCanStepOnLinesBetweenPolygons()
    {
        var surface = Surface.Load(File.ReadAllBytes(Course.PathOf("hills.tiles")));
        var (first, _) = surface.FindNearest(new(20f, 2f, 20f), reach, QueryFilter.Any)!.Value;
        List<Polygon> polygons = [first];
        for (int i = 0; i < polygons.Count; i++)
        {
            Polygon polygon = polygons[i];
            polygons.AddRange(polygon.Links.Select(link => link.To).Distinct().Except(polygons).ToList());
            Vector3 middle = polygon.Corners.Aggregate((a, b) => a + b) / polygon.Corners.Length;
            foreach (Link link in polygon.Links)
            {
                Vector3 a = polygon.Corners[link.Edge],
                    b = polygon.Corners[(link.Edge + 1) % polygon.Corners.Length];
                for (int k = 1; k < 50; k++)
                {
                    var place = Vector3.Lerp(a, b, k / 50f);
                    Same(place, surface.MoveAlong(polygon, middle, place, QueryFilter.Any).Place, "on a line");
                }
            }
        }
        Assert.True(polygons.Count > 50);
    }

    /// <summary>With truncated or changed data, the load must throw an exception or return a usable surface.</summary>
    [Fact]
    public void DamagedTilesAreRefused()
    {
        byte[] good = File.ReadAllBytes(Course.PathOf("floors.tiles"));
        for (int length = 0; length < good.Length; length += 97)
            Assert.Throws<InvalidDataException>(() => Surface.Load(good.AsSpan(0, length)));
        var random = new System.Random(5);
        List<Polygon> corridor = [];
        for (int i = 0; i < 2000; i++)
        {
            byte[] damaged = [.. good];
            int at = random.Next(12, good.Length);
            damaged[at] = (byte)random.Next(256);
            if (i % 2 == 0)
                MemoryMarshal.Write(damaged.AsSpan(at & ~3), float.PositiveInfinity);
            try
            {
                var surface = Surface.Load(damaged);
                if (
                    surface.FindNearest(new(9f, 0f, 9f), reach, QueryFilter.Any) is var (first, start)
                    && surface.FindNearest(new(30f, 0f, 30f), reach, QueryFilter.Any) is var (last, end)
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
