/*
 * Checks light probes by evaluating them along chosen directions and by reading their constant
 * terms.
 */
using Engine;
using Engine.Rendering;

namespace EngineTests.Rendering;

public class SphericalHarmonicsTests
{
    [Fact]
    public void DirectionalLightBrightensItsDirection()
    {
        var probe = SphericalHarmonics.Uniform(new(0.1f, 0.2f, 0.3f));
        Vector3 direction = new Vector3(1f, 2f, -0.5f).normalized;
        Assert.Equal(0.2f, probe.Evaluate(direction).g, 5);
        probe.AddDirectionalLight(direction, new(1f, 0f, 0f), 2f);
        // The light adds its full 2 to the 0.1 along its direction and nearly nothing opposite.
        // The wide tolerance is needed because a short series only approximates this falloff.
        Assert.Equal(2.1f, probe.Evaluate(direction).r, 0.15f);
        Assert.Equal(0.1f, probe.Evaluate(-direction).r, 0.15f);
        Assert.Equal(0.3f, probe.Evaluate(direction).b, 5);
        // A clamped cosine averages 1/4 over the sphere, so the constant red term is 0.1 + 2 / 4.
        Assert.Equal(0.6f, probe[0, 0], 5);
    }

    [Fact]
    public void GradientHasSkyColorAboveAndGroundColorBelow()
    {
        var probe = SphericalHarmonics.Gradient(Color.blue, Color.black, Color.red);
        Assert.True(probe.Evaluate(Vector3.up).b > 0.6f && probe.Evaluate(Vector3.up).r < 0.1f);
        Assert.True(probe.Evaluate(Vector3.down).r > 0.6f && probe.Evaluate(Vector3.down).b < 0.1f);
        // Up counts as one of six axis directions in the average, hence a sixth of the sky's blue.
        Assert.Equal(1f / 6f, probe[2, 0], 5);
    }
}
