/*
 * Checks how a curve sorts, replaces and interpolates its keys. Expected values come from the keys
 * themselves, from symmetry or from a separately written Hermite formula, so the tests do not
 * depend on how the curve solves its segments.
 */
using Engine;

namespace EngineTests.Maths;

public class AnimationCurveTests
{
    [Fact]
    public void CurvePassesThroughKeysAndIsConstantOutside()
    {
        // The keys are given out of order on purpose. Before time 1 and after time 4 the nearest
        // key's value holds.
        var curve = new AnimationCurve(new Keyframe(2f, 5f, 0f, 0f), new Keyframe(1f, 3f, 0f, 1f), new Keyframe(4f, -1f));
        Assert.Equal([3f, 3f, 5f, -1f, -1f], new[] { 0f, 1f, 2f, 4f, 9f }.Select(curve.Evaluate));
        Assert.Equal(0f, new AnimationCurve().Evaluate(1f));
        Assert.Equal(2f, new AnimationCurve(new Keyframe(1f, 2f)).Evaluate(float.NaN));
    }

    [Theory]
    [InlineData(0.25f)]
    [InlineData(0.5f)]
    [InlineData(0.9f)]
    public void DefaultWeightsGiveHermiteCurve(float t)
    {
        var curve = new AnimationCurve(new Keyframe(0f, 1f, 0f, 2f), new Keyframe(2f, 4f, -1f, 0f));
        // The tangents 2 and -1 are slopes per unit of time, so they are multiplied by the
        // segment's length of 2. For t = 0.5 the sum is 0.5 + 0.5 + 2 + 0.25 = 3.25.
        float hermite =
            (2f * t * t * t - 3f * t * t + 1f) * 1f
            + (t * t * t - 2f * t * t + t) * 2f * 2f
            + (-2f * t * t * t + 3f * t * t) * 4f
            + (t * t * t - t * t) * 2f * -1f;
        Assert.Equal(hermite, curve.Evaluate(2f * t), 1e-5f);
    }

    [Fact]
    public void CustomWeightsChangeTiming()
    {
        // With both inner control points far out, the curve is slow at both ends and fast in the middle.
        var curve = new AnimationCurve(new Keyframe(0f, 0f, 0f, 0f, 0f, 0.9f), new Keyframe(1f, 1f, 0f, 0f, 0.9f, 0f));
        // The weights mirror each other, so the middle stays at 0.5.
        Assert.Equal(0.5f, curve.Evaluate(0.5f), 1e-5f);
        Assert.True(curve.Evaluate(0.3f) < 0.1f);
        // If both tangents match a straight line, the curve is straight with any weights.
        var line = new AnimationCurve(new Keyframe(0f, 0f, 1f, 1f, 0f, 0.7f), new Keyframe(1f, 1f, 1f, 1f, 0.1f, 0f));
        Assert.Equal(0.3f, line.Evaluate(0.3f), 1e-5f);
    }

    [Fact]
    public void AddedKeyReplacesKeyAtSameTime()
    {
        var curve = new AnimationCurve();
        // AddKey returns the key's index in time order: the key at 1 goes before the one at 2 and
        // gets 0, and the second key at 2 replaces the first at index 1.
        Assert.Equal([0, 0, 1], new[] { (2f, 5f), (1f, 3f), (2f, 7f) }.Select(key => curve.AddKey(key.Item1, key.Item2)));
        Assert.Equal([(1f, 3f), (2f, 7f)], curve.keys.Select(key => (key.time, key.value)));
    }

    /// <summary>
    /// Fields that the initializer leaves out must get the same defaults as in the short
    /// constructor.
    /// </summary>
    [Fact]
    public void KeyframeInitializerMatchesConstructor() =>
        Assert.Equal(new Keyframe(1f, 2f), new Keyframe { time = 1f, value = 2f });

    [Fact]
    public void InfiniteTangentHoldsValue()
    {
        var steps = new AnimationCurve(new Keyframe(0f, 1f, 0f, float.PositiveInfinity), new Keyframe(1f, 2f));
        // The value stays at 1 right up to the next key and then jumps.
        Assert.Equal([1f, 1f, 2f], new[] { 0f, 0.99f, 1f }.Select(steps.Evaluate));
    }
}
