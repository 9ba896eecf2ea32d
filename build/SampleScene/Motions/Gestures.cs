/*
 * Describes poses for standing, guarding and the numbered states as functions of normalized time,
 * which CreateClip samples. Looping clips use whole waves, so their last pose equals their first.
 * One-shot gestures go through CreateGesture, which sets a standing base and passes a weight that
 * is 0 at both ends. The end clips of the loops hold the motion at t = 0 and lead from there to
 * standing. A later setter call replaces an earlier one for the same bone, so the order of calls
 * matters.
 */
using Engine;
using static SampleScene.Motions.ClipBuilder;

namespace SampleScene.Motions;

/// <summary>Creates the clips of characters that stay in one place, for example while they talk, wave or dance.</summary>
static class Gestures
{
    public static AnimationClip CreateStand() => CreateClip("StartPose", 5f, true, Breathe);

    /// <summary>Creates a fighting stance with one foot in front and the fists raised.</summary>
    public static AnimationClip CreateGuard() => CreateClip("BattleIdlePlane", 1.6f, true, StandGuard);

    /// <summary>Returns the clips for the numbered states of the role controller. Each clip has the name of its state.</summary>
    public static IEnumerable<AnimationClip> CreateStates()
    {
        yield return CreateClip("State1", 3f, true, Talk);
        yield return CreateClip("State1End", 0.6f, false, (body, t) => BlendToStanding(body, t, Talk));
        yield return CreateGesture("State2", 2.4f, WaveHand);
        yield return CreateGesture(
            "State3",
            2f,
            (body, t, weight) =>
            {
                // Hips and back add up, so the trunk leans 50 degrees at full weight, and the head
                // adds 10 more.
                body.RotateBone("Hips", 18f * weight);
                body.BendBack(32f * weight);
                body.RotateBone("Head", 10f * weight);
                body.SetArm(1, 35f * weight, 8f, 12f + 75f * weight, 55f * weight);
                body.Hips = new(0f, -0.01f, -0.09f * weight);
            }
        );
        yield return CreateGesture(
            "State4",
            2.2f,
            (body, t, weight) =>
            {
                // The absolute value of two full waves gives four hops. The weight makes the first
                // and the last one lower.
                float hop = MathF.Abs(Wave(t * 2f)) * weight;
                foreach (int side in (int[])[1, -1])
                {
                    body.SetArm(side, 150f * weight, 12f + 15f * weight, 12f + 25f * weight * (1f - hop));
                    body.BendFingers(side, 18f + 60f * weight);
                    // Feet and hips rise by the same 0.07, so a hop does not stretch or fold the
                    // legs.
                    body.SetFoot(side, new(0f, hop * 0.07f, 0f), hop * 25f, 5f * side, flatToes: false);
                }
                body.Hips = new(0f, hop * 0.07f - 0.03f * weight, 0f);
                body.RotateBone("Head", -12f * weight);
            }
        );
        yield return CreateGesture(
            "State5",
            3.2f,
            (body, t, weight) =>
            {
                // The yaw is shared by back, neck and head in parts of 0.4, 0.25 and 0.35, which
                // add up to 1. The gaze therefore turns up to 55 degrees, first to the right and
                // then to the left.
                float headYaw = Wave(t) * 55f * weight;
                body.BendBack(3f, headYaw * 0.4f);
                body.RotateBone("Neck", 0f, headYaw * 0.25f);
                body.RotateBone("Head", 0f, headYaw * 0.35f);
                body.SetArm(1, 62f * weight, 28f * weight, 12f + 118f * weight, 30f * weight);
                body.SetHand(1, -10f * weight, -60f * weight);
            }
        );
        // This clip is named StateDie, so it is the only one in this sequence without a number in
        // its name.
        yield return Falling.CreateDeath();
        // One and a half waves without their sign make three nods, all of them forward.
        yield return CreateGesture(
            "State7",
            1.4f,
            (body, t, weight) => body.RotateBone("Head", 16f * weight * MathF.Abs(Wave(t * 1.5f)))
        );
        // Here the wave keeps its sign, so the head swings to alternating sides.
        yield return CreateGesture(
            "State8",
            1.6f,
            (body, t, weight) => body.RotateBone("Head", 3f * weight, 24f * weight * Wave(t * 2.5f))
        );
        yield return CreateGesture("State9", 1.7f, Shrug);
        yield return CreateGesture(
            "State10",
            1.2f,
            (body, t, weight) =>
            {
                body.RotateBone("Hips", 16f * weight);
                body.BendBack(22f * weight, 8f * weight);
                body.SetFoot(1, new(0f, 0f, 0.3f * weight));
                // The hips move about half as far forward as the right foot, which keeps them
                // between both feet.
                body.Hips = new(0f, -0.06f * weight, 0.16f * weight);
                body.SetArm(1, 60f * weight, 30f * weight, 25f);
                body.SetArm(-1, 40f * weight, 50f * weight, 20f);
            }
        );
        yield return CreateClip("State11", 0.8f, true, Clap);
        yield return CreateClip("State11End", 0.5f, false, (body, t) => BlendToStanding(body, t, Clap));
        yield return CreateClip("State12", 0.9f, false, Falling.Jump);
        // Only the hips move. The feet stay in place, so SolveLegs straightens the knees as the
        // hips rise from -0.1 to 0.
        yield return CreateClip("State12End", 0.4f, false, (body, t) => body.Hips = new(0f, -0.1f * (1f - Ease(0f, 1f, t)), 0f));
        yield return CreateClip("State13", 3f, true, (body, t) => Kneel(body, 1f, t));
        // The weight falls from 1 to 0 while the time stays at 0, so the clip starts in the first
        // pose of the kneeling loop.
        yield return CreateClip("State13End", 0.9f, false, (body, t) => Kneel(body, 1f - Ease(0f, 1f, t), 0f));
        yield return CreateClip("State14", 1.6f, true, Dance);
        yield return CreateClip("State14End", 0.5f, false, (body, t) => BlendToStanding(body, t, Dance));
        yield return CreateGesture(
            "State15",
            1.8f,
            (body, t, weight) =>
            {
                body.SetArm(1, 165f * weight, 10f, 12f);
                // At full weight the curl is 18 + 72 = 90, a closed fist.
                body.BendFingers(1, 18f + 72f * weight);
                body.BendBack(-8f * weight);
                body.RotateBone("Head", -14f * weight);
            }
        );
        yield return CreateGesture(
            "State16",
            1.1f,
            (body, t, weight) =>
            {
                body.BendBack(-12f * weight);
                body.SetFoot(-1, new(0f, 0f, -0.2f * weight), 20f * weight);
                body.Hips = new(0f, -0.05f * weight, -0.1f * weight);
                foreach (int side in (int[])[1, -1])
                    body.SetArm(side, 45f * weight, 15f, 12f + 95f * weight);
            }
        );
    }

    /// <summary>Creates a clip of a gesture that starts and ends in the standing posture.</summary>
    static AnimationClip CreateGesture(string name, float length, Action<Posture, float, float> setGesture) =>
        CreateClip(
            name,
            length,
            false,
            (body, t) =>
            {
                // The base comes first because the gesture overrides only the bones it sets. A
                // gesture's own values at weight 0 should stay close to this base, or the clip
                // starts with a visible offset.
                Breathe(body, 0f);
                setGesture(body, t, RiseAndFall(0f, 0.28f, 0.72f, 1f, t));
            }
        );

    /// <summary>Blends from a motion to the standing posture.</summary>
    static void BlendToStanding(Posture body, float t, Action<Posture, float> motion)
    {
        // The motion is held at t = 0, the pose in which its loop ends. Rotations and hips are
        // blended but the feet are not, so a motion used here needs both feet on the ground at t =
        // 0, as Dance has.
        motion(body, 0f);
        body.BlendWithStanding(Ease(0f, 1f, t));
    }

    static void Breathe(Posture body, float t)
    {
        // Two breaths and one sway fit into the clip. Both are whole waves, so the loop closes.
        float breath = Wave(t * 2f);
        float sway = Wave(t);
        // The sway is smaller than the constant shift, so the hips stay between 0.004 and 0.02 on
        // the right side.
        body.Hips = new(0.012f + sway * 0.008f, -0.006f, 0f);
        body.RotateBone("Hips", 0f, 2f, -1.2f);
        body.BendBack(2f - breath * 1.2f, -2f, 1.6f + sway * 0.6f);
        body.RotateBone("Neck", 3f, 0f);
        body.RotateBone("Head", -3f + breath * 0.5f, sway * 6f);
        body.SetArm(1, 2f + breath, 7f + breath * 0.7f, 14f);
        body.SetArm(-1, 4f - breath, 8f + breath * 0.7f, 11f);
        body.SetFoot(1, new(0.02f, 0f, 0.015f), 0f, 12f);
        body.SetFoot(-1, new(-0.025f, 0f, -0.02f), 0f, -9f);
    }

    static void StandGuard(Posture body, float t)
    {
        float bounce = Wave(t);
        body.Hips = new(0f, -0.07f + bounce * 0.012f, 0f);
        body.RotateBone("Hips", 4f, 24f);
        body.BendBack(12f, -6f);
        body.RotateBone("Neck", -4f, -8f);
        // The yaw angles of hips, back, neck and head add up to 24 - 6 - 8 - 10 = 0, so the face
        // points forward although the body is turned.
        body.RotateBone("Head", -6f, -10f);
        body.SetFoot(-1, new(0f, 0f, 0.2f), 0f, 4f);
        body.SetFoot(1, new(0.04f, 0f, -0.2f), 16f, 38f);
        body.SetArm(-1, 52f + bounce * 2f, 14f, 88f, 25f);
        body.SetArm(1, 34f - bounce * 2f, 14f, 108f, 25f);
        body.BendFingers(1, 85f);
        body.BendFingers(-1, 85f);
    }

    static void Talk(Posture body, float t)
    {
        // The base stands still at time 0; the calls below replace its arms and head.
        Breathe(body, 0f);
        float right = 0.5f + 0.5f * Wave(t * 2f);
        // The shift of 0.35 of a wave keeps the hands from moving in step, and the loop still
        // closes.
        float left = 0.5f + 0.5f * Wave(t * 2f + 0.35f);
        body.SetArm(1, 22f + right * 14f, 10f, 62f + right * 22f, 12f);
        body.SetArm(-1, 16f + left * 10f, 10f, 50f + left * 26f, 12f);
        body.SetHand(1, -12f, 55f);
        body.SetHand(-1, -12f, 50f);
        body.RotateBone("Head", 2f + Wave(t * 3f) * 3f, Wave(t) * 7f, Wave(t + 0.2f) * 3f);
    }

    static void WaveHand(Posture body, float t, float weight)
    {
        // The negative twist turns the bent lower arm outward, so the hand is raised beside the
        // body.
        body.SetArm(1, 30f * weight, 8f + 62f * weight, 14f + 96f * weight, -70f * weight);
        float side = Wave(t * 4f) * weight;
        body.SetHand(1, side * 26f, 0f);
        body.BendFingers(1, 18f - 14f * weight);
        body.BendBack(1f, 0f, -4f * weight);
        body.RotateBone("Head", -2f, 5f * weight, 5f * weight);
    }

    static void Shrug(Posture body, float t, float weight)
    {
        foreach (int side in (int[])[1, -1])
        {
            body.SetArm(side, 12f * weight, 16f, 12f + 68f * weight, -38f * weight);
            body.SetHand(side, -20f * weight, 70f * weight);
            // This must follow SetArm, which also sets the shoulder. RotateBone negates the roll,
            // so the minus sign restores the direction. At weight 0 the result is -4 degrees times
            // the side, the same as the resting shoulder of SetArm; at weight 1 it is 10.
            body.RotateBone(side > 0 ? "ShoulderR" : "ShoulderL", 0f, 0f, -(14f * weight - 4f) * side);
        }
        body.RotateBone("Head", 0f, 0f, 12f * weight);
    }

    static void Clap(Posture body, float t)
    {
        Breathe(body, 0f);
        // The value is 0 at t = 0, 1 at 0.25 and 0 again at 0.5. The hands thus start together and
        // meet twice per loop.
        float open = 0.5f - 0.5f * MathF.Cos(t * 2f * MathF.Tau);
        foreach (int side in (int[])[1, -1])
        {
            body.SetArm(side, 38f, 4f + open * 12f, 78f, 26f - open * 16f);
            body.BendFingers(side, 6f);
        }
        body.RotateBone("Head", -3f, 0f, 3f);
    }

    static void Kneel(Posture body, float weight, float t)
    {
        body.Hips = new(0f, -0.46f * weight, -0.02f * weight);
        body.RotateBone("Hips", 6f * weight);
        body.BendBack(8f * weight + Wave(t) * 1f);
        body.SetFoot(-1, new(0f, 0f, 0.3f * weight));
        // The positive pitch raises the heel around the ball of the foot, so the rear foot stays
        // on its toes while SolveLegs folds the leg under the lowered hips.
        body.SetFoot(1, new(0f, 0f, -0.3f * weight), 62f * weight);
        body.SetArm(-1, 38f * weight, 8f, 12f + 30f * weight);
        body.RotateBone("Head", 12f * weight);
    }

    static void Dance(Posture body, float t)
    {
        float sway = Wave(t);
        float bounce = MathF.Abs(sway);
        body.Hips = new(sway * 0.06f, -0.05f + bounce * 0.03f, 0f);
        body.RotateBone("Hips", 0f, sway * 14f, sway * 5f);
        body.BendBack(2f, -sway * 18f, -sway * 6f);
        body.RotateBone("Head", -4f, 0f, sway * 8f);
        foreach (int side in (int[])[1, -1])
        {
            // Only the foot opposite to the sway is lifted. At t = 0.25 the sway is 1, so the
            // right foot gets 0 and the left foot 1; at a sway of 0 both are down.
            float up = MathF.Max(0f, -sway * side);
            body.SetFoot(side, new(0.03f * side, up * 0.08f, up * 0.06f), up * 20f, 10f * side, flatToes: false);
            body.SetArm(side, 30f + 20f * sway * side, 30f, 85f, -20f);
        }
    }
}
