/*
 * Checks the direction, order and inverse conversions of rotations. The tests rotate known vectors
 * and compare where they end up, because different angles can describe the same rotation. IsNear
 * supplies the tolerance for these comparisons.
 */
using Engine;

namespace EngineTests.Maths;

public class RotationTests
{
    [Theory]
    // The axes are left-handed: yaw turns towards +x, pitch turns down, and a positive roll lifts the right side.
    [InlineData(0, 90, 0, "forward", 1, 0, 0)]
    [InlineData(90, 0, 0, "forward", 0, -1, 0)]
    [InlineData(0, 0, 90, "right", 0, 1, 0)]
    // The rotations are applied in the order z, x, y.
    [InlineData(90, 90, 0, "up", 1, 0, 0)]
    [InlineData(90, 0, 90, "right", 0, 0, 1)]
    [InlineData(0, 90, 90, "up", 0, 0, 1)]
    public void EulerAnglesRotateAboutZThenXThenY(float x, float y, float z, string axis, float toX, float toY, float toZ)
    {
        Vector3 from = axis switch
        {
            "forward" => Vector3.forward,
            "up" => Vector3.up,
            _ => Vector3.right,
        };
        // In the case (90, 90, 0), pitch first turns up to forward, and yaw then turns forward to
        // +x. With yaw first, up would stay in place and end at +z.
        Assert.Equal(new Vector3(toX, toY, toZ), Quaternion.Euler(x, y, z) * from, IsNear);
    }

    [Fact]
    public void EulerAnglesRoundTripToSameRotation()
    {
        // At a pitch of ±90 yaw and roll turn about the same axis, and 170 has an equivalent with
        // a smaller pitch. The angles may therefore differ after the round trip, but the rotation
        // may not.
        foreach (float x in new[] { -90f, -89.9f, -60f, 0f, 30f, 89.5f, 90f, 170f })
        foreach (float y in new[] { 0f, 45f, 180f, 271f })
        foreach (float z in new[] { 0f, 10f, 200f })
        {
            var rotation = Quaternion.Euler(x, y, z);
            Vector3 angles = rotation.eulerAngles;
            // A result of 360 must be returned as 0, and negative angles are not allowed.
            Assert.All(new[] { angles.x, angles.y, angles.z }, angle => Assert.InRange(angle, 0f, 359.99999f));
            var roundTripped = Quaternion.Euler(angles);
            // Two perpendicular axes are enough to fix the whole rotation.
            Assert.Equal(rotation * Vector3.forward, roundTripped * Vector3.forward, IsNear);
            Assert.Equal(rotation * Vector3.up, roundTripped * Vector3.up, IsNear);
        }
        Assert.Equal(new Vector3(30f, 40f, 50f), Quaternion.Euler(30f, 40f, 50f).eulerAngles, IsNear);
    }

    [Theory]
    [InlineData(1, 0, 0)]
    [InlineData(0, 0, -1)]
    [InlineData(0, 1, 0)]
    [InlineData(0, -1, 0)]
    [InlineData(-3, 2, 1)]
    public void LookRotationFacesDirectionAndStaysUpright(float x, float y, float z)
    {
        Vector3 direction = new Vector3(x, y, z).normalized;
        var rotation = Quaternion.LookRotation(direction);
        Assert.Equal(direction, rotation * Vector3.forward, IsNear);
        // For a vertical direction the rotated up vector is horizontal, so rounding may push its y
        // slightly below 0.
        Assert.True((rotation * Vector3.up).y >= -1e-6f);
        // A horizontal right vector means that there is no roll, even when looking straight up or
        // down.
        Assert.Equal(0f, (rotation * Vector3.right).y, 1e-5f);
    }

    [Fact]
    public void ProductAppliesRightRotationFirst()
    {
        Quaternion a = Quaternion.Euler(10f, 20f, 30f),
            b = Quaternion.Euler(-50f, 70f, 5f);
        Vector3 v = new(1f, 2f, 3f);
        Assert.Equal(a * (b * v), a * b * v, IsNear);
        Assert.Equal(Matrix4x4.Rotate(a).MultiplyPoint(v), a * v, IsNear);
    }

    [Fact]
    public void FromToRotationHandlesOppositeDirections()
    {
        // For opposite vectors the cross product is zero and gives no axis, so another
        // perpendicular axis is needed. Several start vectors are tried, since one fixed helper
        // axis would be parallel to some of them.
        foreach (Vector3 from in new[] { Vector3.right, Vector3.up, Vector3.forward, new Vector3(1f, 1f, 0f).normalized })
        foreach (Vector3 to in new[] { -from, from, Vector3.up })
            Assert.Equal(to, Quaternion.FromToRotation(from, to) * from, IsNear);
    }

    /// <summary>
    /// The tolerance grows with vectors longer than 1: for (1, 2, 3) it is about 7.5e-4.
    /// </summary>
    static bool IsNear(Vector3 a, Vector3 b) => (a - b).magnitude < 2e-4f * Math.Max(1f, a.magnitude);
}
