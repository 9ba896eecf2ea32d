/*
 * Checks the matrix conventions that other code relies on: translation sits in the last column,
 * the right factor of a product acts first, and projections map the visible volume to the range -1
 * to 1. Results that suffer from rounding are compared with a tolerance, the others exactly.
 */
using Engine;

namespace EngineTests.Maths;

public class MatrixTests
{
    /// <summary>
    /// Combines translation, rotation and uneven scale, so that an inverse that ignores one of them
    /// fails.
    /// </summary>
    static readonly Matrix4x4 pose = Matrix4x4.TRS(new(1f, 2f, 3f), Quaternion.Euler(20f, 100f, -40f), new(2f, 0.5f, 3f));

    [Fact]
    public void ElementsAreNamedByRowAndColumn()
    {
        var m = Matrix4x4.Translate(new(5f, 6f, 7f));
        Assert.Equal((5f, 6f, 7f), (m.m03, m.m13, m.m23));
        Assert.Equal(m.m13, m[1, 3]);
        Assert.Equal(new Vector4(5f, 6f, 7f, 1f), m.GetColumn(3));
        Assert.Equal(new Vector4(0f, 1f, 0f, 6f), m.GetRow(1));
    }

    [Fact]
    public void ProductAppliesRightMatrixFirst()
    {
        var translation = Matrix4x4.Translate(new(10f, 0f, 0f));
        var scale = Matrix4x4.Scale(new(2f, 2f, 2f));
        // Scaling first gives 1 × 2 + 10 = 12. In the other order, (1 + 10) × 2 = 22.
        Assert.Equal(new Vector3(12f, 2f, 2f), (translation * scale).MultiplyPoint(Vector3.one));
        Assert.Equal(new Vector3(22f, 2f, 2f), (scale * translation).MultiplyPoint(Vector3.one));
        Assert.Equal(new Vector4(12f, 2f, 2f, 1f), translation * scale * new Vector4(1f, 1f, 1f, 1f));
    }

    [Fact]
    public void InverseRestoresPoint()
    {
        Vector3 p = new(-4f, 5f, 6f);
        Assert.Equal(p, pose.inverse.MultiplyPoint(pose.MultiplyPoint(p)), (a, b) => (a - b).magnitude < 1e-4f);
        // A scale of 0 on one axis cannot be undone. The inverse is then the zero matrix, not an
        // exception or NaN.
        Assert.Equal(Matrix4x4.zero, Matrix4x4.Scale(new(1f, 0f, 1f)).inverse);
    }

    [Theory]
    [InlineData(1f)]
    [InlineData(-1f)]
    public void MatrixReturnsRotationAndScale(float mirror)
    {
        var rotation = Quaternion.Euler(20f, 100f, -40f);
        // A mirrored matrix could also be explained by a flip of y or z with another rotation. The
        // test demands that the sign is found on x.
        var m = Matrix4x4.TRS(Vector3.zero, rotation, new(2f * mirror, 0.5f, 3f));
        Assert.Equal(rotation, m.rotation, (a, b) => a == b);
        Assert.Equal(new Vector3(2f * mirror, 0.5f, 3f), m.lossyScale, (a, b) => a == b);
    }

    // The camera looks along -z. Depth is -1 at the near plane and 1 at the far plane.
    [Theory]
    [InlineData(1000f)]
    [InlineData(3.4028235e38f)]
    public void PerspectiveMapsFrustumToClipSpace(float far)
    {
        var m = Matrix4x4.Perspective(90f, 2f, 0.5f, far);
        // At 90 degrees the half height equals the distance, 0.5, and the aspect of 2 makes the
        // half width 1, so this point is the upper right corner of the near plane.
        Vector3 nearCorner = m.MultiplyPoint(new(1f, 0.5f, -0.5f));
        Assert.Equal(1f, nearCorner.x, 1e-5f);
        Assert.Equal(1f, nearCorner.y, 1e-5f);
        Assert.Equal(-1f, nearCorner.z, 1e-5f);
        // With the largest float as the far plane, a point at 1e9 is already within the tolerance
        // of depth 1.
        Assert.Equal(1f, m.MultiplyPoint(new(0f, 0f, -Math.Min(far, 1e9f))).z, 1e-3f);
    }

    [Fact]
    public void OrthographicProjectionMapsBoxToClipSpace()
    {
        // The ranges are 0 to 8 for x and -2 to 4 for y. The distances 1 and 11 lie at z = -1 and
        // z = -11.
        var m = Matrix4x4.Ortho(0f, 8f, -2f, 4f, 1f, 11f);
        Assert.Equal(new Vector3(-1f, -1f, -1f), m.MultiplyPoint(new(0f, -2f, -1f)), (a, b) => a == b);
        Assert.Equal(new Vector3(1f, 1f, 1f), m.MultiplyPoint(new(8f, 4f, -11f)), (a, b) => a == b);
    }
}
