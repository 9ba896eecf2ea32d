/*
 * Checks how an animator combines layers, blends rotations during a cross-fade, and avoids
 * allocations. Each test builds a controller from rotating clips, advances the animator with
 * Evaluate, and reads the angle of the arm or the allocation counter of the thread. The expected
 * angles follow from the order of the layers, since each one works on the result of those below
 * it.
 */
using Engine;
using Engine.Animation;
using EngineTests;
using static AnimationTests.TestCharacters;

namespace AnimationTests.Poses;

public class AnimatorLayerTests : EngineTest
{
    [Fact]
    public void LayersCombineByWeightMaskAndMode()
    {
        static AnimatorLayer CreateLayer(Motion? motion) =>
            new() { machine = new() { states = [new() { name = "A", motion = motion }] } };
        AnimatorLayer halfWeighted = CreateLayer(RotatingClip(1f, 30f, 30f));
        halfWeighted.weight = 0.5f;
        AnimatorLayer masked = CreateLayer(RotatingClip(1f, 90f, 90f));
        // The mask holds whole bone names: "ar" is only the beginning of "arm" and must not select
        // it.
        masked.mask = new() { bones = ["leg", "ar"] };
        AnimatorLayer additive = CreateLayer(RotatingClip(1f, 40f, 60f));
        additive.additive = true;
        var controller = new AnimatorController
        {
            layers = [CreateLayer(RotatingClip(1f, 10f, 10f)), halfWeighted, CreateLayer(null), masked, additive],
        };
        Animator animator = CreateAnimator(controller);
        animator.Evaluate(0f);
        // Halfway between 10 and 30 is 20. The layer without a motion changes nothing, the masked
        // one misses the arm, and the additive one is at its start and adds 0.
        Assert.Equal(20f, animator.ArmAngle(), 0.1f);
        animator.Evaluate(0.5f);
        // The additive clip has moved from 40 to 50 degrees, which adds 10 to the 20 below.
        Assert.Equal(30f, animator.ArmAngle(), 0.1f);
        animator.SetLayerWeight(4, 0f);
        animator.SetLayerWeight(1, 1f);
        animator.Evaluate(0f);
        // The same angle now has another source: layer 1 at full weight gives 30 and the additive
        // layer is off.
        Assert.Equal(30f, animator.ArmAngle(), 0.1f);
        masked.mask.bones = ["arm"];
        Animator other = CreateAnimator(controller);
        other.SetLayerWeight(4, 0f);
        other.Evaluate(0f);
        Assert.Equal(90f, other.ArmAngle(), 0.1f);
    }

    /// <summary>The blend must take the shorter direction, whatever the signs of the quaternions.</summary>
    [Fact]
    public void RotationsBlendInShorterDirection()
    {
        AnimationClip mirrored = RotatingClip(1f, 0f, 0f);
        var targetRotation = Quaternion.Euler(0f, 0f, 170f);
        // Both keys are the same rotation with opposite signs. Halfway between them, plain
        // interpolation would give a quaternion of zero length.
        mirrored.SetRotations(
            ["arm"],
            [new(-targetRotation.x, -targetRotation.y, -targetRotation.z, -targetRotation.w), targetRotation]
        );
        Animator animator = CreateAnimator(
            CreateController(
                new State { name = "A", motion = RotatingClip(1f, -170f, -170f) },
                new State { name = "B", motion = mirrored }
            )
        );
        animator.Evaluate(0f);
        animator.CrossFadeInFixedTime("B", 1f);
        animator.Evaluate(0.5f);
        // From -170 to 170 degrees the shorter way is 20 degrees, with 180 in its middle; the
        // longer way would pass 0. The sign of 180 is arbitrary, hence the absolute value.
        Assert.Equal(180f, MathF.Abs(animator.ArmAngle()), 0.1f);
    }

    [Fact]
    public void RepeatedEvaluationAllocatesNoMemory()
    {
        Animator animator = CreateAnimator(
            CreateController(
                new State
                {
                    name = "A",
                    motion = RotatingClip(0.3f, 0f, 50f, true),
                    transitions = [new() { to = "B", exitTime = 0.9f }],
                },
                new State
                {
                    name = "B",
                    motion = RotatingClip(0.2f, 50f, 0f, true),
                    transitions = [new() { to = "A", exitTime = 0.9f }],
                }
            )
        );
        // These evaluations let one-time allocations happen before the measurement. The looping
        // clips and transitions keep running while it is taken.
        for (int i = 0; i < 100; i++)
            animator.Evaluate(0.01f);
        long allocatedBefore = GC.GetAllocatedBytesForCurrentThread();
        for (int i = 0; i < 100; i++)
            animator.Evaluate(0.01f);
        Assert.Equal(allocatedBefore, GC.GetAllocatedBytesForCurrentThread());
    }
}
