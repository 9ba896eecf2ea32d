/*
 * Checks layer blending, the direction of rotation blends, and allocation-free evaluation through
 * the helpers of Figures. Each test makes an animator from clips that turn the arm, steps it with
 * Evaluate, and then reads the arm angle or the number of allocated bytes.
 */
using Engine;
using Engine.Animation;
using EngineTests;
using static AnimationTests.Figures;

namespace AnimationTests.Poses;

public class LayerTests : EngineTest
{
    [Fact]
    public void LieOverEachOtherWithWeightsAndMasks()
    {
        static AnimatorLayer Of(Motion? motion) => new() { machine = new() { states = [new() { name = "A", motion = motion }] } };
        AnimatorLayer half = Of(Turn(1f, 30f, 30f));
        half.weight = 0.5f;
        AnimatorLayer masked = Of(Turn(1f, 90f, 90f));
        masked.mask = new() { bones = ["leg", "ar"] };
        AnimatorLayer added = Of(Turn(1f, 40f, 60f));
        added.additive = true;
        // The index in this list is the layer number that SetLayerWeight takes: 1 is the
        // half-weighted layer and 4 the additive one.
        var controller = new AnimatorController { layers = [Of(Turn(1f, 10f, 10f)), half, Of(null), masked, added] };
        Animator animator = Make(controller);
        animator.Evaluate(0f);
        // The arm is at 10 + 0.5 * (30 - 10) = 20, because "ar" does not match "arm" and the
        // additive clip adds nothing at its start.
        Assert.Equal(20f, animator.ArmAngle(), 0.1f);
        animator.Evaluate(0.5f);
        // After half a second the additive clip is 50 - 40 = 10 degrees past its start, which
        // gives 20 + 10.
        Assert.Equal(30f, animator.ArmAngle(), 0.1f);
        animator.SetLayerWeight(4, 0f);
        animator.SetLayerWeight(1, 1f);
        animator.Evaluate(0f);
        Assert.Equal(30f, animator.ArmAngle(), 0.1f);
        masked.mask.bones = ["arm"];
        Animator other = Make(controller);
        other.SetLayerWeight(4, 0f);
        other.Evaluate(0f);
        // With the arm in its mask, the layer at full weight replaces the result of all layers
        // below it.
        Assert.Equal(90f, other.ArmAngle(), 0.1f);
    }

    /// <summary>The blend must take the shorter direction, whatever the signs of the quaternions.</summary>
    [Fact]
    public void RotationsBlendTheShortWay()
    {
        AnimationClip mirrored = Turn(1f, 0f, 0f);
        var far = Quaternion.Euler(0f, 0f, 170f);
        // The negated first key is the same rotation as the second, so the clip stands still if
        // signs are handled correctly.
        mirrored.SetRotations(["arm"], [new(-far.x, -far.y, -far.z, -far.w), far]);
        Animator animator = Make(
            Controller(new State { name = "A", motion = Turn(1f, -170f, -170f) }, new State { name = "B", motion = mirrored })
        );
        animator.Evaluate(0f);
        animator.CrossFadeInFixedTime("B", 1f);
        animator.Evaluate(0.5f);
        // The two states are 20 degrees apart across 180. A blend the long way round would end
        // near 0.
        Assert.Equal(180f, MathF.Abs(animator.ArmAngle()), 0.1f);
    }

    [Fact]
    public void AFrameLikeTheLastTakesNoManagedMemory()
    {
        Animator animator = Make(
            Controller(
                new State
                {
                    name = "A",
                    motion = Turn(0.3f, 0f, 50f, true),
                    transitions = [new() { to = "B", exitTime = 0.9f }],
                },
                new State
                {
                    name = "B",
                    motion = Turn(0.2f, 50f, 0f, true),
                    transitions = [new() { to = "A", exitTime = 0.9f }],
                }
            )
        );
        for (int i = 0; i < 100; i++)
            animator.Evaluate(0.01f);
        // The counter covers this thread alone, so work on other threads does not disturb the
        // exact comparison.
        long before = GC.GetAllocatedBytesForCurrentThread();
        for (int i = 0; i < 100; i++)
            animator.Evaluate(0.01f);
        Assert.Equal(before, GC.GetAllocatedBytesForCurrentThread());
    }
}
