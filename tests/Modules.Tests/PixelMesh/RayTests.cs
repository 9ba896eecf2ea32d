using Engine;

namespace Modules.Tests.PixelMesh;

/// <summary>Compares rays on random maps with the exact geometry of a line and squares.</summary>
public class RayTests
{
    /// <summary>The depth, in cells, to which a ray may pass through the corner or the edge of a blocked cell.</summary>
    const double Tolerance = 0.011;

    [Fact]
    public void RayEndsAtFirstObstacle()
    {
        int hits = 0;
        for (int seed = 0; seed < 200; seed++)
        {
            var map = new RandomMap(seed);
            for (int i = 0; i < 100; i++)
            {
                var (start, end) = (map.GetRandomCell(), map.GetRandomCell());
                if (!map.IsFree(start.X, start.Z))
                    continue;
                Vector3 from = GetRandomPosition(map, start),
                    to = GetRandomPosition(map, end);
                // Half of the rays approach a wall at a very small angle.
                if (i % 2 == 0)
                    to.z = from.z + (map.Random.NextSingle() - 0.5f) * 0.1f;
                string ray = $"map {seed}: {from.x}, {from.z} to {to.x}, {to.z}";
                bool isClear = map.Data.Raycast(from, to, out Vector3 reached);
                double? firstContact = FindContact(map, from, to, 0),
                    deepContact = FindContact(map, from, to, Tolerance);
                if (isClear)
                {
                    Assert.True(deepContact is null, ray);
                    continue;
                }
                Assert.True(firstContact is not null, ray);
                Assert.False(map.Data.IsObstacle(reached), ray);
                double size = map.Data.PixelSize,
                    length = Vector3.Distance(from, to) / size,
                    distance = Vector3.Distance(from, reached) / size;
                Assert.True(
                    distance > firstContact * length - 2 * Tolerance && distance < (deepContact ?? 1) * length + 2 * Tolerance,
                    $"{ray} ends after {distance}"
                );
                hits++;
            }
        }
        Assert.True(hits > 5000, $"Only {hits} rays hit an obstacle.");
    }

    static Vector3 GetRandomPosition(RandomMap map, (int X, int Z) cell)
    {
        Vector3 center = map.Data.GetPosition(cell.X, cell.Z);
        float GetRandomOffset() => (map.Random.NextSingle() - 0.5f) * 0.98f * map.Data.PixelSize;
        return new(center.x + GetRandomOffset(), 0f, center.z + GetRandomOffset());
    }

    /// <summary>
    /// Returns the fraction of the ray at which it first enters a blocked cell to the specified depth, or null if it never
    /// does.
    /// </summary>
    static double? FindContact(RandomMap map, Vector3 from, Vector3 to, double depth)
    {
        double size = map.Data.PixelSize;
        (double Start, double Length) x = ((from.x - map.Data.MinX) / size, ((double)to.x - from.x) / size),
            z = ((from.z - map.Data.MinZ) / size, ((double)to.z - from.z) / size);
        double? first = null;
        for (int column = -1; column <= map.XSize; column++)
        for (int row = -1; row <= map.ZSize; row++)
        {
            if (map.IsFree(column, row))
                continue;
            double enter = 0,
                leave = 1;
            foreach (var (axis, edge) in new[] { (x, column), (z, row) })
            {
                double near = (edge + depth - axis.Start) / axis.Length,
                    far = (edge + 1 - depth - axis.Start) / axis.Length;
                enter = Math.Max(enter, Math.Min(near, far));
                leave = Math.Min(leave, Math.Max(near, far));
            }
            if (enter < leave && !(enter >= first))
                first = enter;
        }
        return first;
    }
}
