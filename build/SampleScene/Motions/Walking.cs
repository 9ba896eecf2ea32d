using Engine;
using static SampleScene.Motions.Clip;

namespace SampleScene.Motions;

/// <summary>
/// Creates the clip of a character that walks on the spot. Feet on the ground move backward with the speed at which the
/// character is moved forward.
/// </summary>
static class Walking
{
    /// <summary>The speed in meters per second.</summary>
    public const float Speed = 1.15f;

    /// <summary>The duration of two steps in seconds.</summary>
    public const float Length = 1.05f;

    /// <summary>The fraction of this time during which a foot is on the ground.</summary>
    const float Standing = 0.62f;

    /// <summary>The distance in front of the hips at which a foot touches the ground.</summary>
    const float Reach = 0.29f;

    public static AnimationClip Walk() =>
        Make(
            "Move",
            Length,
            true,
            (body, time) =>
            {
                foreach (int side in (int[])[1, -1])
                {
                    float own = (time + (side > 0 ? 0f : 0.5f)) % 1f;
                    var (offset, pitch) = FootAt(own);
                    body.Step(side, offset, pitch, 6f * side);
                    float swing = MathF.Cos((own + 0.04f) * MathF.Tau);
                    body.Arm(side, 3f - swing * 21f, 6f, 18f - swing * 12f);
                    body.Hand(side, 10f, -38f);
                    body.Fingers(side, 34f);
                }
                float turn = MathF.Cos(time * MathF.Tau);
                body.Turn("Hips", 2f, -turn * 6f, Wave(time) * 2.5f);
                body.Back(4f, turn * 12f, -Wave(time) * 2f);
                body.Turn("Neck", -2f, -turn * 3f);
                body.Turn("Head", -2f, -turn * 3f);
                body.Hips = new(Wave(time - 0.06f) * 0.018f, -0.02f, 0f);
            }
        );

    static (Vector3 offset, float pitch) FootAt(float time)
    {
        if (time > Standing)
        {
            float along = (time - Standing) / (1f - Standing);
            var (from, up) = FootAt(Standing);
            var (to, down) = FootAt(0f);
            var place = Vector3.Lerp(from, to, Ease(-0.15f, 1.05f, along));
            return (place + Vector3.up * (MathF.Sin(along * MathF.PI) * 0.05f), Mix(up, down, Ease(0f, 0.8f, along)));
        }
        float back = -Speed * Length * time;
        float toesUp = -18f * (1f - Ease(0f, 0.1f, time));
        float heelUp = 52f * Ease(0.3f, 0.72f, time);
        return (new(0f, 0f, Reach + back), toesUp + heelUp);
    }
}
