/*
 * Checks the culling table and the draw sorter against simple LINQ versions of the same work, and
 * the frustum planes against points chosen by hand. FrustumPlanes.From turns a matrix into the six
 * planes that BoundsTable.Collect and HasCaster test the rows with. Random input has fixed seeds,
 * so a failure can be repeated.
 */
using Engine;
using Engine.Rendering;
using Random = System.Random;

namespace EngineTests.Rendering;

public class CullingTests
{
    [Fact]
    public void CollectReturnsRowsInsideFrustum()
    {
        var random = new Random(1);
        // Returns values around 0, from -size / 2 to size / 2. The boxes below thus have edges of
        // 0.1 to 0.3.
        float NextValue(float size) => (random.NextSingle() - 0.5f) * size;
        var table = new BoundsTable();
        for (int i = 0; i < 1003; i++)
            table.Add(
                new(new(NextValue(60f), NextValue(60f), NextValue(60f)), Vector3.one * (0.2f + NextValue(0.2f))),
                1u << i % 3
            );
        // Removes the first and the last row, the two ends of the table. Row 7 then gets no
        // layers, so no mask may select it.
        table.RemoveAt(0);
        table.RemoveAt(table.Count - 1);
        table.SetLayers(7, 0);

        var projection = Matrix4x4.Perspective(60f, 1.5f, 0.3f, 25f);
        var planes = FrustumPlanes.From(projection * Camera.CreateViewMatrix(new(1f, 2f, 3f), Quaternion.Euler(10f, 40f, 0f)));
        var results = new int[table.Count];
        // The mask accepts the first and third of the three layers in use. Results must come in
        // ascending row order, as the filter below yields them.
        int count = table.Collect(planes, 0b101, results);
        int[] expected =
        [
            .. Enumerable
                .Range(0, table.Count)
                .Where(row => (table.GetLayers(row) & 0b101) != 0 && FrustumPlanes.Intersects(planes, table.GetBounds(row))),
        ];
        Assert.Equal(expected, results[..count]);
        // Keeps the comparison meaningful: two empty or two complete lists would also be equal.
        Assert.InRange(count, 10, 300);

        // No row has been marked as a shadow caster yet, although many are in view.
        Assert.False(table.HasCaster(planes));
        for (int row = 0; row < table.Count; row += 2)
            table.SetLayers(row, table.GetLayers(row), castsShadows: true);
        int[] casters = [.. expected.Where(row => row % 2 == 0)];
        count = table.Collect(planes, 0b101, results, onlyCasters: true);
        Assert.Equal(casters, results[..count]);
        Assert.True(table.HasCaster(planes));
    }

    [Fact]
    public void FrustumPlanesExcludePointsOnEachSide()
    {
        // At 90 degrees, the view reaches 5 units to each side at a depth of 5, so 6 is just
        // outside.
        var planes = FrustumPlanes.From(Matrix4x4.Perspective(90f, 1f, 1f, 10f));
        Vector3[] outside =
        [
            new(-6f, 0f, -5f),
            new(6f, 0f, -5f),
            new(0f, -6f, -5f),
            new(0f, 6f, -5f),
            new(0f, 0f, -0.5f),
            new(0f, 0f, -11f),
        ];
        for (int side = 0; side < 6; side++)
        {
            Assert.True(planes[side].GetSide(new(0f, 0f, -5f)));
            // The points are listed in the order of the planes, and each lies behind its own plane
            // only.
            for (int point = 0; point < 6; point++)
                Assert.Equal(point != side, planes[side].GetSide(outside[point]));
        }
    }

    [Fact]
    public void DrawsAreSortedStablyByLayerAndKey()
    {
        var random = new Random(2);
        var order = new DrawSorter();
        var draws = new (ulong key, ulong layer)[2000];
        foreach (ref var draw in draws.AsSpan())
        {
            // Few distinct values produce ties, which a stable sort must leave in the order of
            // Add. Bit 63 of the layer shows whether values are compared as unsigned, as signed
            // ones would come first with it set.
            draw = ((ulong)random.Next(50) << 40 | (uint)random.Next(3), (ulong)random.Next(2) << 63 | (uint)random.Next(300));
            order.Add(draw.key, draw.layer);
        }
        // OrderBy and ThenBy are stable, so they define the expected order for ties as well.
        int[] expected = [.. Enumerable.Range(0, draws.Length).OrderBy(i => draws[i].layer).ThenBy(i => draws[i].key)];
        order.Sort();
        Assert.Equal(expected, order.Draws.ToArray().Select(draw => draw.Index));
    }
}
