using Engine;
using static SampleScene.Motions.Clip;

namespace SampleScene.Motions;

/// <summary>Creates the clips of attacks and hits.</summary>
static class Fighting
{
    public static IEnumerable<AnimationClip> All()
    {
        yield return Gestures.Guard();
        yield return Hit("StateHit", -26f, 0f);
        yield return Hit("StateHit1", -10f, 34f);
        yield return Hit("StateHit2", -10f, -34f);
        yield return Blow("Atk0LoopEnd", 1);
        yield return Blow("Atk1LoopEnd", -1);
        yield return Make("Act0Loop", 1.2f, true, (body, t) => Gather(body, 1f, t));
        yield return Make(
            "Act0LoopEnd",
            0.9f,
            false,
            (body, t) =>
            {
                Gather(body, 1f - Ease(0.05f, 0.25f, t), 0f);
                float push = Rise(0.05f, 0.25f, 0.55f, 1f, t);
                foreach (int side in (int[])[1, -1])
                {
                    body.Arm(side, 30f + 58f * push, 8f, 90f - 78f * push, 10f);
                    body.Hand(side, -70f * push);
                    body.Fingers(side, 10f);
                }
                body.Hips = new(0f, -0.08f, 0.1f * push);
                body.Back(10f * push);
            }
        );
        yield return Make(
            "Dodge",
            0.7f,
            false,
            (body, t) =>
            {
                float much = Rise(0f, 0.35f, 0.6f, 1f, t);
                body.Hips = new(0.28f * much, -0.16f * much, 0f);
                body.Back(14f * much, 0f, 22f * much);
                body.Step(1, new(0.34f * Ease(0f, 0.4f, t) * (1f - Ease(0.6f, 1f, t)), 0f, 0f), 0f, 14f);
                body.Arm(1, 30f, 25f, 80f);
                body.Arm(-1, 30f, 35f, 70f);
            }
        );
        yield return Make("Switch", 0.8f, false, (body, t) => body.Turn("Hips", 0f, 360f * Ease(0f, 1f, t)));
    }

    static AnimationClip Hit(string name, float bow, float turn) =>
        Make(
            name,
            0.55f,
            false,
            (body, t) =>
            {
                float much = Rise(0f, 0.18f, 0.35f, 1f, t);
                body.Back(bow * much, turn * much);
                body.Turn("Head", -bow * 0.6f * much, -turn * 0.5f * much);
                body.Hips = new(-turn * 0.002f * much, -0.05f * much, -0.09f * much);
                body.Step(-1, new(0f, 0f, -0.12f * much), 12f * much);
                foreach (int side in (int[])[1, -1])
                    body.Arm(side, 25f * much, 10f + 25f * much, 15f + 40f * much);
            }
        );

    static AnimationClip Blow(string name, int side) =>
        Make(
            name,
            0.8f,
            false,
            (body, t) =>
            {
                float back = Rise(0f, 0.25f, 0.3f, 0.42f, t);
                float out_ = Rise(0.3f, 0.45f, 0.55f, 1f, t);
                body.Hips = new(0f, -0.07f, 0.12f * out_ - 0.04f * back);
                body.Turn("Hips", 4f, (14f * back - 16f * out_) * side);
                body.Back(6f + 6f * out_, (26f * back - 34f * out_) * side);
                body.Turn("Head", -4f, (14f * out_ - 14f * back) * side);
                body.Step(-side, new(0f, 0f, 0.22f));
                body.Step(side, new(0f, 0f, -0.16f), 18f, 24f * side);
                body.Arm(side, 30f - 50f * back + 58f * out_, 12f, 105f - 98f * out_, 14f);
                body.Arm(-side, 48f, 12f, 96f, 22f);
                body.Fingers(1, 88f);
                body.Fingers(-1, 88f);
            }
        );

    static void Gather(Posture body, float much, float t)
    {
        float circle = Wave(t);
        body.Hips = new(0f, -0.08f, 0f);
        body.Back(6f, circle * 4f);
        body.Step(-1, new(0f, 0f, 0.16f));
        body.Step(1, new(0.03f, 0f, -0.14f), 0f, 28f);
        foreach (int side in (int[])[1, -1])
        {
            body.Arm(side, 42f + circle * 5f * side, 16f, Mix(20f, 92f, much), 34f * much);
            body.Fingers(side, 30f);
        }
    }
}
