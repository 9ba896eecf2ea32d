/*
 * Tests the baking of a mesh into distance bricks: the layout of the grid, the stored distances
 * and the inside test of the triangle tree. The main test bakes a mesh, reads the file back and
 * walks through the same grid with CreateTasks. It compares each stored voxel with an exact
 * distance function, which is negative inside the shape. Bricks without a surface may be absent
 * from the file, so a running count of the stored bricks locates the voxels of the current one.
 */
using Baking.Bricks;
using Engine;
using EngineTests;
using EngineTests.Rendering;
using NimbraRenderer.GlobalSDF;

namespace RenderFeaturesTests.DistanceField;

public class BrickBakerTests : EngineTest
{
    /// <summary>
    /// Each row holds the resolution scale, the size of the bounds and the expected number of
    /// bricks per axis. Even the thinnest axis gets one brick.
    /// </summary>
    public static TheoryData<float, Vector3, Vector3Int> Grids =>
        new()
        {
            { 1f, new(10f, 1f, 0.1f), new(18, 3, 1) },
            { 2f, new(10f, 1f, 0.1f), new(32, 6, 1) },
            { 1f, Vector3.one, new(3, 3, 3) },
        };

    [Theory]
    [MemberData(nameof(Grids))]
    public void GridSizeFollowsMeshBounds(float scale, Vector3 size, Vector3Int expected)
    {
        // The mesh has bounds but no triangles, because the grid depends on the bounds alone. The
        // center lies off the origin to reveal a grid that ignores it.
        var mesh = new Mesh { bounds = new(new(5f, 0f, 0f), size) };
        var bricks = GlobalSDFMeshSDFGenerate.CreateTasks(mesh, scale, out Vector3Int dimensions);
        Assert.Equal(expected, dimensions);
        Assert.Equal(new(0, 0, 0), bricks[0].BrckIndex);
        Assert.Equal(new(expected.x - 1, expected.y - 1, expected.z - 1), bricks[^1].BrckIndex);
        // The grid is slightly larger than the padded bounds, and centered on them.
        AssertNear(mesh.bounds.center, (bricks[0].BrickPosition + bricks[^1].BrickPosition) / 2f);
    }

    /// <summary>
    /// The sphere faces inwards and must still be negative inside. The quad is a box without
    /// thickness, so its distance is never negative.
    /// </summary>
    public static TheoryData<string, Mesh, Func<Vector3, float>> Meshes =>
        new()
        {
            { "box", Shapes.Box, static position => ExactBricks.DistanceToBox(position, Vector3.one) },
            { "inverted sphere", CreateSphere(), static position => position.magnitude - 1f },
            {
                "overlapping boxes",
                DuplicateMesh(Shapes.Box, new(0.4f, 0.3f, 0.2f)),
                static position =>
                    MathF.Min(
                        ExactBricks.DistanceToBox(position, Vector3.one),
                        ExactBricks.DistanceToBox(position - new Vector3(0.4f, 0.3f, 0.2f), Vector3.one)
                    )
            },
            { "quad", Shapes.Quad, static position => ExactBricks.DistanceToBox(position, new(2f, 2f, 0f)) },
        };

    /// <summary>
    /// Inside a mesh with overlapping parts, the nearest surface can belong to another part, so smaller distances are accepted
    /// there.
    /// </summary>
    [Theory]
    [MemberData(nameof(Meshes))]
    public void BakedVoxelsMatchSurfaceDistance(string name, Mesh mesh, Func<Vector3, float> exactDistance)
    {
        var (asset, file) = BrickBaker.Bake(mesh, "bricks.bytes");
        GlobalSDFSerializeBrick bricks = BrickFile.Read(file);
        // Undoes the packing of two voxels into one 16-bit value, so that voxels can be indexed
        // one by one.
        byte[] voxels = [.. bricks.Datas!.SelectMany(BitConverter.GetBytes)];
        int brickCount = 0;
        foreach (GlobalSDFMeshSDFGenerateTask brick in GlobalSDFMeshSDFGenerate.CreateTasks(mesh, 1f, out _))
        {
            float[] distances = [.. ExactBricks.VoxelCenters(brick).Select(exactDistance)];
            // The quantization step of the voxels, with a small tolerance.
            float step = brick.EncodeDistance / 255f + 0.004f;
            // A brick may be absent if all its voxels are clearly outside or all are inside.
            // Distances from 0.3 to 0.8 are fine, but a brick that ranges from -0.2 to 0.4
            // contains the surface and must be stored.
            if (!asset.BrickIndex.Contains(brick.BrckIndex))
            {
                Assert.True(
                    distances.Min() > 0.1f - step || distances.Max() < step,
                    $"{name}: Brick {brick.BrckIndex} is missing although it contains a surface."
                );
                continue;
            }
            // Stored bricks must keep the order of the tasks, since brickCount indexes both the
            // brick list and the voxel data.
            Assert.Equal(brick.BrckIndex, asset.BrickIndex[brickCount]);
            for (int i = 0; i < distances.Length; i++)
            {
                // Byte 0 stands for -EncodeDistance and byte 255 for +EncodeDistance. One byte
                // step is 2 * EncodeDistance / 255, so rounding is off by at most half of that,
                // the first term of step.
                float bakedDistance = (2f * voxels[brickCount * distances.Length + i] / 255f - 1f) * brick.EncodeDistance;
                // Outside and near the surface the value must match. Deeper inside, it may be
                // closer to zero but not deeper: for an exact -0.3, a baked -0.1 passes and -0.5
                // fails.
                bool isCorrect =
                    distances[i] < -step
                        ? bakedDistance < step && bakedDistance > distances[i] - step
                        : MathF.Abs(bakedDistance - distances[i]) < step;
                Assert.True(
                    isCorrect,
                    $"{name}, brick {brick.BrckIndex}, voxel {i}: Expected the distance {distances[i]}, but it was {bakedDistance}."
                );
            }
            brickCount++;
        }
        Assert.Equal((brickCount, brickCount), (asset.BricksCount, bricks.BricksCount));
        // Requires at least one stored brick, otherwise the loop could pass by skipping them all.
        Assert.InRange(brickCount, 1, asset.TotolBricksCount);
    }

    [Fact]
    public void OpenMeshHasInterior()
    {
        Mesh box = Shapes.Box;
        // Skipping six indices removes two triangles and leaves a hole in the box. Points within
        // it must still count as inside, and points just beyond its sides as outside.
        var tree = new TriangleTree(box.vertices, box.triangles.AsSpan(6));
        Assert.True(tree.IsInside(default));
        Assert.True(tree.IsInside(new(-0.4f, 0.4f, -0.4f)));
        Assert.False(tree.IsInside(new(0.8f, 0f, 0f)));
        Assert.False(tree.IsInside(new(-0.6f, 0.2f, 0f)));
    }

    /// <summary>Returns a mesh that contains the given mesh twice, the second time with an offset.</summary>
    static Mesh DuplicateMesh(Mesh mesh, Vector3 offset)
    {
        Vector3[] vertices = mesh.vertices;
        // The indices of the second copy are shifted by the vertex count, so they refer to the
        // appended vertices.
        var combined = new Mesh
        {
            vertices = [.. vertices, .. vertices.Select(position => position + offset)],
            triangles = [.. mesh.triangles, .. mesh.triangles.Select(i => i + vertices.Length)],
        };
        // CreateTasks lays out the grid from the bounds, so they must cover both copies.
        combined.RecalculateBounds();
        return combined;
    }

    /// <summary>Returns a sphere whose triangles face inwards.</summary>
    static Mesh CreateSphere()
    {
        const int Sides = 64;
        var vertices = new List<Vector3>();
        var triangles = new List<int>();
        // Both loops include the end value, so each ring has Sides + 1 vertices and its last one
        // repeats the position of the first. This closes the seam without wrapping indices.
        for (int ring = 0; ring <= Sides; ring++)
        for (int side = 0; side <= Sides; side++)
        {
            Vector3 position = Quaternion.Euler(ring * 180f / Sides - 90f, side * 360f / Sides, 0f) * Vector3.forward;
            vertices.Add(position);
            // The last ring and the last side only finish the quads of their predecessors and
            // start none of their own.
            if (ring == Sides || side == Sides)
                continue;
            int i = ring * (Sides + 1) + side;
            // Splits the quad between this ring and the next into two triangles. For ring 1 and
            // side 0, i is 65 and the triangles are 65, 131, 130 and 65, 66, 131. Their winding
            // makes the sphere face inwards.
            triangles.AddRange([i, i + Sides + 2, i + Sides + 1, i, i + 1, i + Sides + 2]);
        }
        var sphere = new Mesh { vertices = [.. vertices], triangles = [.. triangles] };
        sphere.RecalculateBounds();
        return sphere;
    }
}
