using Engine;
using static SampleScene.Motions.Clip;

namespace SampleScene.Motions;

/// <summary>Creates the clips of standing characters.</summary>
static class Gestures
{
    public static AnimationClip Stand() => Make("StartPose", 5f, true, Breathe);

    /// <summary>A fighting stance: one foot in front and the fists raised.</summary>
    public static AnimationClip Guard() => Make("BattleIdlePlane", 1.6f, true, Guarded);

    /// <summary>Returns the clips for the numbered states of the role controller, whose names they have.</summary>
    public static IEnumerable<AnimationClip> States()
    {
        yield return Make("State1", 3f, true, Talk);
        yield return Make("State1End", 0.6f, false, (body, t) => Blend(body, t, Talk));
        yield return Gesture("State2", 2.4f, WaveHand);
        yield return Gesture(
            "State3",
            2f,
            (body, t, much) =>
            {
                body.Turn("Hips", 18f * much);
                body.Back(32f * much);
                body.Turn("Head", 10f * much);
                body.Arm(1, 35f * much, 8f, 12f + 75f * much, 55f * much);
                body.Hips = new(0f, -0.01f, -0.09f * much);
            }
        );
        yield return Gesture(
            "State4",
            2.2f,
            (body, t, much) =>
            {
                float hop = MathF.Abs(Wave(t * 2f)) * much;
                foreach (int side in (int[])[1, -1])
                {
                    body.Arm(side, 150f * much, 12f + 15f * much, 12f + 25f * much * (1f - hop));
                    body.Fingers(side, 18f + 60f * much);
                    body.Step(side, new(0f, hop * 0.07f, 0f), hop * 25f, 5f * side, flatToes: false);
                }
                body.Hips = new(0f, hop * 0.07f - 0.03f * much, 0f);
                body.Turn("Head", -12f * much);
            }
        );
        yield return Gesture(
            "State5",
            3.2f,
            (body, t, much) =>
            {
                float look = Wave(t) * 55f * much;
                body.Back(3f, look * 0.4f);
                body.Turn("Neck", 0f, look * 0.25f);
                body.Turn("Head", 0f, look * 0.35f);
                body.Arm(1, 62f * much, 28f * much, 12f + 118f * much, 30f * much);
                body.Hand(1, -10f * much, -60f * much);
            }
        );
        yield return Falling.Die();
        yield return Gesture("State7", 1.4f, (body, t, much) => body.Turn("Head", 16f * much * MathF.Abs(Wave(t * 1.5f))));
        yield return Gesture("State8", 1.6f, (body, t, much) => body.Turn("Head", 3f * much, 24f * much * Wave(t * 2.5f)));
        yield return Gesture("State9", 1.7f, Shrug);
        yield return Gesture(
            "State10",
            1.2f,
            (body, t, much) =>
            {
                body.Turn("Hips", 16f * much);
                body.Back(22f * much, 8f * much);
                body.Step(1, new(0f, 0f, 0.3f * much));
                body.Hips = new(0f, -0.06f * much, 0.16f * much);
                body.Arm(1, 60f * much, 30f * much, 25f);
                body.Arm(-1, 40f * much, 50f * much, 20f);
            }
        );
        yield return Make("State11", 0.8f, true, Clap);
        yield return Make("State11End", 0.5f, false, (body, t) => Blend(body, t, Clap));
        yield return Make("State12", 0.9f, false, Falling.Jump);
        yield return Make("State12End", 0.4f, false, (body, t) => body.Hips = new(0f, -0.1f * (1f - Ease(0f, 1f, t)), 0f));
        yield return Make("State13", 3f, true, (body, t) => Kneel(body, 1f, t));
        yield return Make("State13End", 0.9f, false, (body, t) => Kneel(body, 1f - Ease(0f, 1f, t), 0f));
        yield return Make("State14", 1.6f, true, Dance);
        yield return Make("State14End", 0.5f, false, (body, t) => Blend(body, t, Dance));
        yield return Gesture(
            "State15",
            1.8f,
            (body, t, much) =>
            {
                body.Arm(1, 165f * much, 10f, 12f);
                body.Fingers(1, 18f + 72f * much);
                body.Back(-8f * much);
                body.Turn("Head", -14f * much);
            }
        );
        yield return Gesture(
            "State16",
            1.1f,
            (body, t, much) =>
            {
                body.Back(-12f * much);
                body.Step(-1, new(0f, 0f, -0.2f * much), 20f * much);
                body.Hips = new(0f, -0.05f * much, -0.1f * much);
                foreach (int side in (int[])[1, -1])
                    body.Arm(side, 45f * much, 15f, 12f + 95f * much);
            }
        );
    }

    /// <summary>Creates a clip of a gesture that starts and ends in the standing posture.</summary>
    static AnimationClip Gesture(string name, float length, Action<Posture, float, float> act) =>
        Make(
            name,
            length,
            false,
            (body, t) =>
            {
                Breathe(body, 0f);
                act(body, t, Rise(0f, 0.28f, 0.72f, 1f, t));
            }
        );

    /// <summary>Blends from a motion to the standing posture.</summary>
    static void Blend(Posture body, float t, Action<Posture, float> motion)
    {
        motion(body, 0f);
        body.Relax(Ease(0f, 1f, t));
    }

    static void Breathe(Posture body, float t)
    {
        float breath = Wave(t * 2f);
        float sway = Wave(t);
        body.Hips = new(0.012f + sway * 0.008f, -0.006f, 0f);
        body.Turn("Hips", 0f, 2f, -1.2f);
        body.Back(2f - breath * 1.2f, -2f, 1.6f + sway * 0.6f);
        body.Turn("Neck", 3f, 0f);
        body.Turn("Head", -3f + breath * 0.5f, sway * 6f);
        body.Arm(1, 2f + breath, 7f + breath * 0.7f, 14f);
        body.Arm(-1, 4f - breath, 8f + breath * 0.7f, 11f);
        body.Step(1, new(0.02f, 0f, 0.015f), 0f, 12f);
        body.Step(-1, new(-0.025f, 0f, -0.02f), 0f, -9f);
    }

    static void Guarded(Posture body, float t)
    {
        float bounce = Wave(t);
        body.Hips = new(0f, -0.07f + bounce * 0.012f, 0f);
        body.Turn("Hips", 4f, 24f);
        body.Back(12f, -6f);
        body.Turn("Neck", -4f, -8f);
        body.Turn("Head", -6f, -10f);
        body.Step(-1, new(0f, 0f, 0.2f), 0f, 4f);
        body.Step(1, new(0.04f, 0f, -0.2f), 16f, 38f);
        body.Arm(-1, 52f + bounce * 2f, 14f, 88f, 25f);
        body.Arm(1, 34f - bounce * 2f, 14f, 108f, 25f);
        body.Fingers(1, 85f);
        body.Fingers(-1, 85f);
    }

    static void Talk(Posture body, float t)
    {
        Breathe(body, 0f);
        float right = 0.5f + 0.5f * Wave(t * 2f);
        float left = 0.5f + 0.5f * Wave(t * 2f + 0.35f);
        body.Arm(1, 22f + right * 14f, 10f, 62f + right * 22f, 12f);
        body.Arm(-1, 16f + left * 10f, 10f, 50f + left * 26f, 12f);
        body.Hand(1, -12f, 55f);
        body.Hand(-1, -12f, 50f);
        body.Turn("Head", 2f + Wave(t * 3f) * 3f, Wave(t) * 7f, Wave(t + 0.2f) * 3f);
    }

    static void WaveHand(Posture body, float t, float much)
    {
        body.Arm(1, 30f * much, 8f + 62f * much, 14f + 96f * much, -70f * much);
        float side = Wave(t * 4f) * much;
        body.Hand(1, side * 26f, 0f);
        body.Fingers(1, 18f - 14f * much);
        body.Back(1f, 0f, -4f * much);
        body.Turn("Head", -2f, 5f * much, 5f * much);
    }

    static void Shrug(Posture body, float t, float much)
    {
        foreach (int side in (int[])[1, -1])
        {
            body.Arm(side, 12f * much, 16f, 12f + 68f * much, -38f * much);
            body.Hand(side, -20f * much, 70f * much);
            body.Turn(side > 0 ? "ShoulderR" : "ShoulderL", 0f, 0f, -(14f * much - 4f) * side);
        }
        body.Turn("Head", 0f, 0f, 12f * much);
    }

    static void Clap(Posture body, float t)
    {
        Breathe(body, 0f);
        float open = 0.5f - 0.5f * MathF.Cos(t * 2f * MathF.Tau);
        foreach (int side in (int[])[1, -1])
        {
            body.Arm(side, 38f, 4f + open * 12f, 78f, 26f - open * 16f);
            body.Fingers(side, 6f);
        }
        body.Turn("Head", -3f, 0f, 3f);
    }

    static void Kneel(Posture body, float much, float t)
    {
        body.Hips = new(0f, -0.46f * much, -0.02f * much);
        body.Turn("Hips", 6f * much);
        body.Back(8f * much + Wave(t) * 1f);
        body.Step(-1, new(0f, 0f, 0.3f * much));
        body.Step(1, new(0f, 0f, -0.3f * much), 62f * much);
        body.Arm(-1, 38f * much, 8f, 12f + 30f * much);
        body.Turn("Head", 12f * much);
    }

    static void Dance(Posture body, float t)
    {
        float sway = Wave(t);
        float bounce = MathF.Abs(sway);
        body.Hips = new(sway * 0.06f, -0.05f + bounce * 0.03f, 0f);
        body.Turn("Hips", 0f, sway * 14f, sway * 5f);
        body.Back(2f, -sway * 18f, -sway * 6f);
        body.Turn("Head", -4f, 0f, sway * 8f);
        foreach (int side in (int[])[1, -1])
        {
            float up = MathF.Max(0f, -sway * side);
            body.Step(side, new(0.03f * side, up * 0.08f, up * 0.06f), up * 20f, 10f * side, flatToes: false);
            body.Arm(side, 30f + 20f * sway * side, 30f, 85f, -20f);
        }
    }
}
