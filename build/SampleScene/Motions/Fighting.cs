/*
 * Builds fight clips by describing a pose for each normalized time and letting CreateClip sample
 * it. CreateAll is an iterator, so a clip is built only when the caller reaches it. Hits and blows
 * share one parameterized method each, and the spell loop and its release share the stance from
 * Gather. Within a pose, a later setter call replaces what an earlier one stored for the same
 * bones, foot or hips.
 */
using Engine;
using static SampleScene.Motions.ClipBuilder;

namespace SampleScene.Motions;

/// <summary>Creates the clips for fights: the guard, attacks, hits, dodging, and a full turn.</summary>
static class Fighting
{
    public static IEnumerable<AnimationClip> CreateAll()
    {
        yield return Gestures.CreateGuard();
        yield return CreateHit("StateHit", -26f, 0f);
        yield return CreateHit("StateHit1", -10f, 34f);
        yield return CreateHit("StateHit2", -10f, -34f);
        yield return CreateBlow("Atk0LoopEnd", 1);
        yield return CreateBlow("Atk1LoopEnd", -1);
        yield return CreateClip("Act0Loop", 1.2f, true, (body, t) => Gather(body, 1f, t));
        yield return CreateClip(
            "Act0LoopEnd",
            0.9f,
            false,
            (body, t) =>
            {
                // The time is fixed at 0, where the circling of Gather is at rest. The calls below
                // replace its hips, back, arms and fingers, so its foot positions are what carries
                // over.
                Gather(body, 1f - Ease(0.05f, 0.25f, t), 0f);
                float push = RiseAndFall(0.05f, 0.25f, 0.55f, 1f, t);
                foreach (int side in (int[])[1, -1])
                {
                    body.SetArm(side, 30f + 58f * push, 8f, 90f - 78f * push, 10f);
                    body.SetHand(side, -70f * push);
                    body.BendFingers(side, 10f);
                }
                body.Hips = new(0f, -0.08f, 0.1f * push);
                body.BendBack(10f * push);
            }
        );
        yield return CreateClip(
            "Dodge",
            0.7f,
            false,
            (body, t) =>
            {
                float weight = RiseAndFall(0f, 0.35f, 0.6f, 1f, t);
                body.Hips = new(0.28f * weight, -0.16f * weight, 0f);
                body.BendBack(14f * weight, 0f, 22f * weight);
                // The right foot reaches its place at 0.4, slightly after the hips at 0.35. The
                // left foot keeps its standing position, so the stance widens and narrows again.
                body.SetFoot(1, new(0.34f * Ease(0f, 0.4f, t) * (1f - Ease(0.6f, 1f, t)), 0f, 0f), 0f, 14f);
                body.SetArm(1, 30f, 25f, 80f);
                body.SetArm(-1, 30f, 35f, 70f);
            }
        );
        // The start and end rotations are the same orientation, so the turn exists only through
        // the poses between them: 0.8 s gives 16 steps.
        yield return CreateClip("Switch", 0.8f, false, (body, t) => body.RotateBone("Hips", 0f, 360f * Ease(0f, 1f, t)));
    }

    /// <summary>
    /// A negative pitch throws the back backward, and the sign of the yaw selects the direction of
    /// the twist.
    /// </summary>
    static AnimationClip CreateHit(string name, float pitch, float yaw) =>
        CreateClip(
            name,
            0.55f,
            false,
            (body, t) =>
            {
                float weight = RiseAndFall(0f, 0.18f, 0.35f, 1f, t);
                body.BendBack(pitch * weight, yaw * weight);
                // The head turns against the back and cancels part of its rotation: with a pitch
                // of -26, it bends 15.6 degrees forward at full weight.
                body.RotateBone("Head", -pitch * 0.6f * weight, -yaw * 0.5f * weight);
                body.Hips = new(-yaw * 0.002f * weight, -0.05f * weight, -0.09f * weight);
                body.SetFoot(-1, new(0f, 0f, -0.12f * weight), 12f * weight);
                foreach (int side in (int[])[1, -1])
                    body.SetArm(side, 25f * weight, 10f + 25f * weight, 15f + 40f * weight);
            }
        );

    /// <summary>
    /// The side is that of the striking arm. It also mirrors the yaw angles and puts the opposite
    /// foot in front.
    /// </summary>
    static AnimationClip CreateBlow(string name, int side) =>
        CreateClip(
            name,
            0.8f,
            false,
            (body, t) =>
            {
                // The two phases overlap from 0.3 to 0.42, so the arm passes from the backswing
                // into the blow without a stop.
                float back = RiseAndFall(0f, 0.25f, 0.3f, 0.42f, t);
                float extension = RiseAndFall(0.3f, 0.45f, 0.55f, 1f, t);
                body.Hips = new(0f, -0.07f, 0.12f * extension - 0.04f * back);
                body.RotateBone("Hips", 4f, (14f * back - 16f * extension) * side);
                body.BendBack(6f + 6f * extension, (26f * back - 34f * extension) * side);
                body.RotateBone("Head", -4f, (14f * extension - 14f * back) * side);
                body.SetFoot(-side, new(0f, 0f, 0.22f));
                body.SetFoot(side, new(0f, 0f, -0.16f), 18f, 24f * side);
                // The arm swings from 30 degrees back to -20, then forward to 88, while the elbow
                // opens from 105 to 7.
                body.SetArm(side, 30f - 50f * back + 58f * extension, 12f, 105f - 98f * extension, 14f);
                body.SetArm(-side, 48f, 12f, 96f, 22f);
                body.BendFingers(1, 88f);
                body.BendFingers(-1, 88f);
            }
        );

    static void Gather(Posture body, float weight, float t)
    {
        // One whole wave per clip makes the last pose equal the first, which the loop needs.
        float circle = Wave(t);
        body.Hips = new(0f, -0.08f, 0f);
        body.BendBack(6f, circle * 4f);
        body.SetFoot(-1, new(0f, 0f, 0.16f));
        body.SetFoot(1, new(0.03f, 0f, -0.14f), 0f, 28f);
        foreach (int side in (int[])[1, -1])
        {
            body.SetArm(side, 42f + circle * 5f * side, 16f, Mix(20f, 92f, weight), 34f * weight);
            body.BendFingers(side, 30f);
        }
    }
}
