using Engine;
using static SampleScene.Motions.ClipBuilder;

namespace SampleScene.Motions;

/// <summary>
/// Creates the clip of a character that walks on the spot. Feet on the ground move backward with the speed at which the
/// character is moved forward.
/// </summary>
static class Walking
{
    /// <summary>The walking speed in meters per second.</summary>
    public const float Speed = 1.15f;

    /// <summary>The duration of two steps in seconds.</summary>
    public const float CycleDuration = 1.05f;

    /// <summary>The fraction of a cycle during which a foot is on the ground.</summary>
    const float StanceFraction = 0.62f;

    /// <summary>The distance in front of the hips at which a foot touches the ground.</summary>
    const float StepReach = 0.29f;

    public static AnimationClip CreateWalk() =>
        CreateClip(
            "Move",
            CycleDuration,
            true,
            (body, time) =>
            {
                foreach (int side in (int[])[1, -1])
                {
                    float phase = (time + (side > 0 ? 0f : 0.5f)) % 1f;
                    var (offset, pitch) = GetFootPosition(phase);
                    body.SetFoot(side, offset, pitch, 6f * side);
                    float swing = MathF.Cos((phase + 0.04f) * MathF.Tau);
                    body.SetArm(side, 3f - swing * 21f, 6f, 18f - swing * 12f);
                    body.SetHand(side, 10f, -38f);
                    body.BendFingers(side, 34f);
                }
                float yaw = MathF.Cos(time * MathF.Tau);
                body.RotateBone("Hips", 2f, -yaw * 6f, Wave(time) * 2.5f);
                body.BendBack(4f, yaw * 12f, -Wave(time) * 2f);
                body.RotateBone("Neck", -2f, -yaw * 3f);
                body.RotateBone("Head", -2f, -yaw * 3f);
                body.Hips = new(Wave(time - 0.06f) * 0.018f, -0.02f, 0f);
            }
        );

    static (Vector3 offset, float pitch) GetFootPosition(float time)
    {
        if (time > StanceFraction)
        {
            float swingFraction = (time - StanceFraction) / (1f - StanceFraction);
            var (start, startPitch) = GetFootPosition(StanceFraction);
            var (end, endPitch) = GetFootPosition(0f);
            var position = Vector3.Lerp(start, end, Ease(-0.15f, 1.05f, swingFraction));
            return (
                position + Vector3.up * (MathF.Sin(swingFraction * MathF.PI) * 0.05f),
                Mix(startPitch, endPitch, Ease(0f, 0.8f, swingFraction))
            );
        }
        float movement = -Speed * CycleDuration * time;
        float toesUp = -18f * (1f - Ease(0f, 0.1f, time));
        float heelUp = 52f * Ease(0.3f, 0.72f, time);
        return (new(0f, 0f, StepReach + movement), toesUp + heelUp);
    }
}
