/*
 * Checks the matrices and culling planes that ShadowView builds for directional, point and spot
 * lights, and the sphere it fits around a slice of a view frustum. The tests carry world points
 * into clip space with Project and ask IsInside whether they land in the shadow map. Culling
 * planes are tested separately, with small boxes as casters.
 */
using Engine;
using Engine.Rendering;
using Random = System.Random;

namespace EngineTests.Rendering;

public class ShadowViewTests
{
    static readonly Quaternion lightRotation = Quaternion.Euler(50f, -30f, 0f);

    static Vector3 Project(in ShadowView shadow, Vector3 point) => (shadow.projection * shadow.view).MultiplyPoint(point);

    /// <summary>
    /// The extra 0.01 lets points on the border of the -1 to 1 volume pass despite rounding.
    /// </summary>
    static bool IsInside(Vector3 point) =>
        MathF.Max(MathF.Max(MathF.Abs(point.x), MathF.Abs(point.y)), MathF.Abs(point.z)) <= 1.01f;

    [Fact]
    public void CascadeContainsSphereAndShadowCasters()
    {
        Vector4 sphere = new(10f, 2f, -7f, 20f);
        var shadow = ShadowView.Directional(sphere, lightRotation, 512, 60f);
        Vector3 center = sphere;
        foreach (
            Vector3 direction in (Vector3[])[Vector3.up, Vector3.down, Vector3.left, Vector3.right, Vector3.forward, Vector3.back]
        )
            Assert.True(IsInside(Project(shadow, center + direction * 20f)));

        Vector3 toLight = lightRotation * Vector3.back;
        Assert.True(IsInside(Project(shadow, center + toLight * 59f)));
        Assert.True(Project(shadow, center + toLight * 5f).z < Project(shadow, center).z);
        Bounds CasterBounds(Vector3 position) => new(position, Vector3.one);
        // A caster far away towards the light must be kept, since its shadow still reaches the
        // sphere. One 25 units behind the center lies past the radius of 20 and is culled.
        Assert.True(FrustumPlanes.Intersects(shadow.split.cullingPlanes, CasterBounds(center + toLight * 500f)));
        Assert.False(FrustumPlanes.Intersects(shadow.split.cullingPlanes, CasterBounds(center - toLight * 25f)));
    }

    [Fact]
    public void CascadeMovesInTexelSteps()
    {
        const int Resolution = 256;
        for (int i = 0; i < 20; i++)
        {
            Vector3 center = new(0.37f * i, 0f, -0.21f * i);
            var shadow = ShadowView.Directional(new(center, 8f), lightRotation, Resolution, 8f);
            // The image spans 2 units of clip space, so half the resolution converts to texels:
            // 128 per unit here.
            Vector3 texel = Project(shadow, new(3f, 1f, 2f)) * (Resolution / 2f);
            var firstView = ShadowView.Directional(new(default(Vector3), 8f), lightRotation, Resolution, 8f);
            Vector3 firstTexel = Project(firstView, new(3f, 1f, 2f)) * (Resolution / 2f);
            // IEEERemainder gives the signed distance to the nearest whole number, so shifts of
            // 2.999 and 3.001 texels both count as whole steps.
            Assert.Equal(0f, MathF.IEEERemainder(texel.x - firstTexel.x, 1f), 2);
            Assert.Equal(0f, MathF.IEEERemainder(texel.y - firstTexel.y, 1f), 2);
        }
    }

    [Fact]
    public void PointLightFacesCoverAllDirections()
    {
        var random = new Random(3);
        Vector3 position = new(1f, 2f, 3f);
        for (int i = 0; i < 200; i++)
        {
            Vector3 direction = new Vector3(
                random.NextSingle() - 0.5f,
                random.NextSingle() - 0.5f,
                random.NextSingle() - 0.5f
            ).normalized;
            int visibleFaces = 0;
            for (int face = 0; face < 6; face++)
            {
                var shadow = ShadowView.PointFace(position, (CubemapFace)face, 0f, 0.1f, 10f);
                // The division is done by hand because w must be tested first: it is positive only
                // in front of the face.
                Vector4 clip = shadow.projection * shadow.view * new Vector4(position + direction * 5f, 1f);
                if (clip.w > 0f && IsInside((Vector3)clip / clip.w))
                    visibleFaces++;
            }
            // Near an edge or corner of the cube, the tolerance of IsInside lets two or three
            // faces accept one direction. Zero would mean a gap.
            Assert.InRange(visibleFaces, 1, 3);
        }
        // The image of a cube face is upside down until the second row of the matrix is negated.
        var forwardView = ShadowView.PointFace(default, CubemapFace.PositiveZ, 0f, 0.1f, 10f);
        Assert.True(Project(forwardView, new(0f, 1f, 5f)).y < 0f);
        Assert.True(Project(forwardView, new(1f, 0f, 5f)).x > 0f);
    }

    [Fact]
    public void SpotShadowViewCoversOnlyItsCone()
    {
        var shadow = ShadowView.Spot(new(0f, 5f, 0f), Quaternion.LookRotation(Vector3.down, Vector3.forward), 60f, 0.2f, 10f);
        // At 5 units below the light, a cone of 60 degrees has a radius of 5 * tan(30°), about
        // 2.9, so x = 1 is inside and x = 4 is not.
        Assert.True(IsInside(Project(shadow, new(1f, 0f, 0f))));
        Assert.False(IsInside(Project(shadow, new(4f, 0f, 0f))));
        Assert.False(FrustumPlanes.Intersects(shadow.split.cullingPlanes, new(new(0f, 8f, 0f), Vector3.one)));
    }

    [Theory]
    [InlineData(1f, 50f, 0.8f)]
    [InlineData(20f, 21f, 1.5f)]
    [InlineData(0.1f, 10f, 0.2f)]
    public void SphereAroundSliceIsMinimal(float near, float far, float slope)
    {
        var (distance, radius) = ShadowView.GetSliceSphere(near, far, near * slope, far * slope);
        float DistanceToCorner(float depth, float center) =>
            MathF.Sqrt((depth - center) * (depth - center) + depth * slope * depth * slope);
        Assert.Equal(radius, MathF.Max(DistanceToCorner(near, distance), DistanceToCorner(far, distance)), 3);
        // Moving the center either way must not allow a smaller sphere. For 20, 21 and 1.5 the
        // best center is on the far plane, at 21 with radius 31.5.
        foreach (float otherDistance in (float[])[distance - 0.05f, distance + 0.05f])
            Assert.True(MathF.Max(DistanceToCorner(near, otherDistance), DistanceToCorner(far, otherDistance)) >= radius - 1e-3f);
    }
}
