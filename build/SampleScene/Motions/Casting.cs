using Engine;
using static SampleScene.Motions.ClipBuilder;

namespace SampleScene.Motions;

/// <summary>Creates the clip of a spell, which is gathered in both hands and thrown with the right hand.</summary>
static class Casting
{
    const float Length = 1.8f;

    /// <summary>The effect that is visible while the spell is gathered, and the bone to which the effect is attached.</summary>
    const string GatheringEffect = "effects/spell/Gathering.json|fx_point_atk";

    /// <summary>The time in seconds at which the spell leaves the hand.</summary>
    const float ReleaseTime = 1.15f;

    public static AnimationClip CreateThrow()
    {
        AnimationClip clip = CreateClip(
            "Psv0LoopEnd",
            Length,
            false,
            (body, t) =>
            {
                float gather = RiseAndFall(0f, 0.2f, 0.56f, 0.64f, t);
                float push = RiseAndFall(0.56f, 0.65f, 0.76f, 1f, t);
                float tremble = Wave(t * 14f) * gather;
                body.Hips = new(0f, -0.09f * (gather + push), 0.13f * push - 0.06f * gather);
                body.RotateBone("Hips", 3f, 24f * gather - 16f * push);
                body.BendBack(4f * gather + 9f * push, 22f * gather - 20f * push);
                body.RotateBone("Head", 0f, -38f * gather + 26f * push);
                body.SetFoot(-1, new(0f, 0f, 0.24f * (gather + push)));
                body.SetFoot(1, new(0.04f, 0f, -0.16f * (gather + push)), 20f * push, 24f * (gather + push));
                body.SetArm(1, 14f * gather + 86f * push, 12f, 12f + 84f * gather, 12f * gather + tremble);
                body.SetHand(1, -10f * gather - 74f * push, 60f * gather);
                body.BendFingers(1, 24f + 16f * gather - 16f * push);
                body.SetArm(-1, 52f * gather - 16f * push, 8f, 12f + 78f * gather + 24f * push, 42f * gather - tremble);
                body.SetHand(-1, 12f * gather, -10f);
            }
        );
        clip.events =
        [
            CreateEvent("_playeffect", 0.2f, GatheringEffect),
            CreateEvent("playsound", 0.2f, "EFT_Spell_Gather"),
            CreateEvent("playeffectend", ReleaseTime, GatheringEffect),
            CreateEvent("playsound", ReleaseTime, "EFT_Spell_Throw"),
        ];
        return clip;
    }

    static AnimationEvent CreateEvent(string method, float time, string text) =>
        new()
        {
            functionName = method,
            time = time,
            stringParameter = text,
        };
}
