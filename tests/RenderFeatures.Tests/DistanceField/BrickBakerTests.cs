using Baking.Bricks;
using Engine;
using EngineTests;
using EngineTests.Rendering;
using NimbraRenderer.GlobalSDF;

namespace RenderFeaturesTests.DistanceField;

public class BrickBakerTests : EngineTest
{
    public static TheoryData<float, Vector3, Vector3Int> Grids =>
        new()
        {
            { 1f, new(10f, 1f, 0.1f), new(18, 3, 1) },
            { 2f, new(10f, 1f, 0.1f), new(32, 6, 1) },
            { 1f, Vector3.one, new(3, 3, 3) },
        };

    [Theory]
    [MemberData(nameof(Grids))]
    public void TheGridFollowsTheSize(float scale, Vector3 size, Vector3Int expected)
    {
        var mesh = new Mesh { bounds = new(new(5f, 0f, 0f), size) };
        var bricks = GlobalSDFMeshSDFGenerate.Divide(mesh, scale, out Vector3Int dimensions);
        Assert.Equal(expected, dimensions);
        Assert.Equal(new(0, 0, 0), bricks[0].BrckIndex);
        Assert.Equal(new(expected.x - 1, expected.y - 1, expected.z - 1), bricks[^1].BrckIndex);
        // The grid is slightly larger than the padded bounds, and centered on them.
        AssertNear(mesh.bounds.center, (bricks[0].BrickPosition + bricks[^1].BrickPosition) / 2f);
    }

    public static TheoryData<string, Mesh, Func<Vector3, float>> Meshes =>
        new()
        {
            { "box", Shapes.Box, static place => ExactBricks.Box(place, Vector3.one) },
            { "ball with its sides reversed", Ball(), static place => place.magnitude - 1f },
            {
                "boxes in each other",
                Join(Shapes.Box, new(0.4f, 0.3f, 0.2f)),
                static place =>
                    MathF.Min(
                        ExactBricks.Box(place, Vector3.one),
                        ExactBricks.Box(place - new Vector3(0.4f, 0.3f, 0.2f), Vector3.one)
                    )
            },
            { "one side", Shapes.Quad, static place => ExactBricks.Box(place, new(2f, 2f, 0f)) },
        };

    /// <summary>
    /// Inside a mesh with overlapping parts, the nearest surface can belong to another part, so smaller distances are accepted
    /// there.
    /// </summary>
    [Theory]
    [MemberData(nameof(Meshes))]
    public void BricksTellTheDistanceToTheSurface(string name, Mesh mesh, Func<Vector3, float> exact)
    {
        var (asset, file) = BrickBaker.Bake(mesh, "bricks.bytes");
        GlobalSDFSerializeBrick bricks = BrickFile.Read(file);
        byte[] voxels = [.. bricks.Datas!.SelectMany(BitConverter.GetBytes)];
        int stored = 0;
        foreach (GlobalSDFMeshSDFGenerateTask brick in GlobalSDFMeshSDFGenerate.Divide(mesh, 1f, out _))
        {
            float[] distances = [.. ExactBricks.PlacesIn(brick).Select(exact)];
            // The quantization step of the voxels, with a small tolerance.
            float step = brick.EncodeDistance / 255f + 0.004f;
            if (!asset.BrickIndex.Contains(brick.BrckIndex))
            {
                Assert.True(
                    distances.Min() > 0.1f - step || distances.Max() < step,
                    $"{name}: Brick {brick.BrckIndex} is missing although it contains a surface."
                );
                continue;
            }
            Assert.Equal(brick.BrckIndex, asset.BrickIndex[stored]);
            for (int i = 0; i < distances.Length; i++)
            {
                float found = (2f * voxels[stored * distances.Length + i] / 255f - 1f) * brick.EncodeDistance;
                bool isRight =
                    distances[i] < -step ? found < step && found > distances[i] - step : MathF.Abs(found - distances[i]) < step;
                Assert.True(
                    isRight,
                    $"{name}, brick {brick.BrckIndex}, voxel {i}: Expected the distance {distances[i]}, but it was {found}."
                );
            }
            stored++;
        }
        Assert.Equal((stored, stored), (asset.BricksCount, bricks.BricksCount));
        Assert.InRange(stored, 1, asset.TotolBricksCount);
    }

    [Fact]
    public void AnOpenMeshHasAnInsideToo()
    {
        Mesh box = Shapes.Box;
        var tree = new TriangleTree(box.vertices, box.triangles.AsSpan(6));
        Assert.True(tree.IsInside(default));
        Assert.True(tree.IsInside(new(-0.4f, 0.4f, -0.4f)));
        Assert.False(tree.IsInside(new(0.8f, 0f, 0f)));
        Assert.False(tree.IsInside(new(-0.6f, 0.2f, 0f)));
    }

    /// <summary>Returns a mesh that contains the given mesh twice, the second time with an offset.</summary>
    static Mesh Join(Mesh mesh, Vector3 offset)
    {
        Vector3[] vertices = mesh.vertices;
        var both = new Mesh
        {
            vertices = [.. vertices, .. vertices.Select(place => place + offset)],
            triangles = [.. mesh.triangles, .. mesh.triangles.Select(i => i + vertices.Length)],
        };
        both.RecalculateBounds();
        return both;
    }

    /// <summary>Returns a sphere whose triangles face inwards.</summary>
    static Mesh Ball()
    {
        const int Sides = 64;
        var vertices = new List<Vector3>();
        var triangles = new List<int>();
        for (int ring = 0; ring <= Sides; ring++)
        for (int side = 0; side <= Sides; side++)
        {
            Vector3 place = Quaternion.Euler(ring * 180f / Sides - 90f, side * 360f / Sides, 0f) * Vector3.forward;
            vertices.Add(place);
            if (ring == Sides || side == Sides)
                continue;
            int i = ring * (Sides + 1) + side;
            triangles.AddRange([i, i + Sides + 2, i + Sides + 1, i, i + 1, i + Sides + 2]);
        }
        var ball = new Mesh { vertices = [.. vertices], triangles = [.. triangles] };
        ball.RecalculateBounds();
        return ball;
    }
}
