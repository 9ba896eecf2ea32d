/*
 * Builds one frustum that looks along +z from the origin, then checks its planes and corners and
 * the overlap test for rotated boxes.
 */
using Engine;
using NimbraRenderer;

namespace PipelineTests.Core;

public class FrustumTests
{
    readonly Frustum frustum = new();

    public FrustumTests()
    {
        // View space looks along -z, which is +z in world space.
        var view = Matrix4x4.Scale(new(1f, 1f, -1f));
        // The matrix has the distances 1 and 50, but the arguments 0.5 and 100 must win. At 90
        // degrees, half the width equals the distance, so the far corners lie at ±100.
        Frustum.Create(frustum, Matrix4x4.Perspective(90f, 1f, 1f, 50f) * view, default, Vector3.forward, 0.5f, 100f);
    }

    [Fact]
    public void FrustumUsesGivenNearAndFarDistances()
    {
        // Normals point inwards: a point is inside if dot(normal, point) + distance is not
        // negative, here z - 0.5 >= 0.
        Assert.Equal(new(Vector3.forward, -0.5f), frustum.planes[4]);
        Assert.Equal(new(Vector3.back, 100f), frustum.planes[5]);
        Vector3[] expected =
        [
            new(-0.5f, 0.5f, 0.5f),
            new(0.5f, 0.5f, 0.5f),
            new(-0.5f, -0.5f, 0.5f),
            new(0.5f, -0.5f, 0.5f),
            new(-100f, 100f, 100f),
            new(100f, 100f, 100f),
            new(-100f, -100f, 100f),
            new(100f, -100f, 100f),
        ];
        for (int i = 0; i < expected.Length; i++)
            Assert.InRange(Vector3.Distance(expected[i], frustum.corners[i]), 0f, 1e-3f);
    }

    [Theory]
    [InlineData(0f, 0f, 10f, 1f, 0f, true)]
    [InlineData(0f, 0f, -1f, 1f, 0f, false)]
    [InlineData(0f, 0f, 0f, 1f, 0f, true)]
    // The box lies outside the frustum, but not completely behind any single plane.
    [InlineData(0f, 0f, -3f, 40f, 80f, false)]
    public void OverlapDetectsBoxesInFrustum(float x, float y, float z, float length, float angle, bool expected)
    {
        // In the last case, one end of the box reaches z = 0.97, past the near plane, but at x =
        // 19.7, far beside the narrow frustum. Testing the planes alone would miss this, so the
        // corners are passed too.
        var box = new OrientedBBox(Matrix4x4.TRS(new(x, y, z), Quaternion.Euler(0f, angle, 0f), new(1f, 1f, length)));
        Assert.Equal(expected, GeometryUtils.Overlap(box, frustum.planes, frustum.corners, 6, 8));
    }
}
