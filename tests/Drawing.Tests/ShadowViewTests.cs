using Engine;
using Engine.Rendering;
using Random = System.Random;

namespace EngineTests.Rendering;

public class ShadowViewTests
{
    static readonly Quaternion slanted = Quaternion.Euler(50f, -30f, 0f);

    static Vector3 Seen(in ShadowView shadow, Vector3 point) => (shadow.projection * shadow.view).MultiplyPoint(point);

    static bool IsInside(Vector3 seen) => MathF.Max(MathF.Max(MathF.Abs(seen.x), MathF.Abs(seen.y)), MathF.Abs(seen.z)) <= 1.01f;

    [Fact]
    public void CascadeHoldsItsSphereAndItsCasters()
    {
        Vector4 sphere = new(10f, 2f, -7f, 20f);
        var shadow = ShadowView.Directional(sphere, slanted, 512, 60f);
        Vector3 center = sphere;
        foreach (
            Vector3 side in (Vector3[])[Vector3.up, Vector3.down, Vector3.left, Vector3.right, Vector3.forward, Vector3.back]
        )
            Assert.True(IsInside(Seen(shadow, center + side * 20f)));

        Vector3 toLight = slanted * Vector3.back;
        Assert.True(IsInside(Seen(shadow, center + toLight * 59f)));
        Assert.True(Seen(shadow, center + toLight * 5f).z < Seen(shadow, center).z);
        Bounds Caster(Vector3 place) => new(place, Vector3.one);
        Assert.True(FrustumPlanes.Touches(shadow.split.cullingPlanes, Caster(center + toLight * 500f)));
        Assert.False(FrustumPlanes.Touches(shadow.split.cullingPlanes, Caster(center - toLight * 25f)));
    }

    [Fact]
    public void CascadeMovesInWholeTexels()
    {
        const int Resolution = 256;
        for (int i = 0; i < 20; i++)
        {
            Vector3 center = new(0.37f * i, 0f, -0.21f * i);
            var shadow = ShadowView.Directional(new(center, 8f), slanted, Resolution, 8f);
            Vector3 texel = Seen(shadow, new(3f, 1f, 2f)) * (Resolution / 2f);
            var first = ShadowView.Directional(new(default(Vector3), 8f), slanted, Resolution, 8f);
            Vector3 before = Seen(first, new(3f, 1f, 2f)) * (Resolution / 2f);
            Assert.Equal(0f, MathF.IEEERemainder(texel.x - before.x, 1f), 2);
            Assert.Equal(0f, MathF.IEEERemainder(texel.y - before.y, 1f), 2);
        }
    }

    [Fact]
    public void SixFacesTogetherSeeEverythingAroundAPointLight()
    {
        var random = new Random(3);
        Vector3 place = new(1f, 2f, 3f);
        for (int i = 0; i < 200; i++)
        {
            Vector3 way = new Vector3(
                random.NextSingle() - 0.5f,
                random.NextSingle() - 0.5f,
                random.NextSingle() - 0.5f
            ).normalized;
            int seeing = 0;
            for (int face = 0; face < 6; face++)
            {
                var shadow = ShadowView.PointFace(place, (CubemapFace)face, 0f, 0.1f, 10f);
                Vector4 clip = shadow.projection * shadow.view * new Vector4(place + way * 5f, 1f);
                if (clip.w > 0f && IsInside((Vector3)clip / clip.w))
                    seeing++;
            }
            Assert.InRange(seeing, 1, 3);
        }
        // The image of a cube face is upside down until the second row of the matrix is negated.
        var ahead = ShadowView.PointFace(default, CubemapFace.PositiveZ, 0f, 0.1f, 10f);
        Assert.True(Seen(ahead, new(0f, 1f, 5f)).y < 0f);
        Assert.True(Seen(ahead, new(1f, 0f, 5f)).x > 0f);
    }

    [Fact]
    public void SpotSeesItsConeAndNothingElse()
    {
        var shadow = ShadowView.Spot(new(0f, 5f, 0f), Quaternion.LookRotation(Vector3.down, Vector3.forward), 60f, 0.2f, 10f);
        Assert.True(IsInside(Seen(shadow, new(1f, 0f, 0f))));
        Assert.False(IsInside(Seen(shadow, new(4f, 0f, 0f))));
        Assert.False(FrustumPlanes.Touches(shadow.split.cullingPlanes, new(new(0f, 8f, 0f), Vector3.one)));
    }

    [Theory]
    [InlineData(1f, 50f, 0.8f)]
    [InlineData(20f, 21f, 1.5f)]
    [InlineData(0.1f, 10f, 0.2f)]
    public void SphereIsTheSmallestAroundTheSlice(float near, float far, float slope)
    {
        var (distance, radius) = ShadowView.SphereAroundSlice(near, far, near * slope, far * slope);
        float ToCorner(float at, float from) => MathF.Sqrt((at - from) * (at - from) + at * slope * at * slope);
        Assert.Equal(radius, MathF.Max(ToCorner(near, distance), ToCorner(far, distance)), 3);
        foreach (float other in (float[])[distance - 0.05f, distance + 0.05f])
            Assert.True(MathF.Max(ToCorner(near, other), ToCorner(far, other)) >= radius - 1e-3f);
    }
}
