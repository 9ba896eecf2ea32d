using Engine;
using static SampleScene.Motions.Clip;

namespace SampleScene.Motions;

/// <summary>Creates the clip of a spell, which is gathered in both hands and thrown with the right hand.</summary>
static class Casting
{
    const float Length = 1.8f;

    /// <summary>The effect between the hands while the spell is gathered.</summary>
    const string Gathering = "effects/spell/Gathering.json|fx_point_atk";

    /// <summary>The time in seconds at which the spell leaves the hand.</summary>
    const float Release = 1.15f;

    public static AnimationClip Throw()
    {
        AnimationClip clip = Make(
            "Psv0LoopEnd",
            Length,
            false,
            (body, t) =>
            {
                float gather = Rise(0f, 0.2f, 0.56f, 0.64f, t);
                float push = Rise(0.56f, 0.65f, 0.76f, 1f, t);
                float tremble = Wave(t * 14f) * gather;
                body.Hips = new(0f, -0.09f * (gather + push), 0.13f * push - 0.06f * gather);
                body.Turn("Hips", 3f, 24f * gather - 16f * push);
                body.Back(4f * gather + 9f * push, 22f * gather - 20f * push);
                body.Turn("Head", 0f, -38f * gather + 26f * push);
                body.Step(-1, new(0f, 0f, 0.24f * (gather + push)));
                body.Step(1, new(0.04f, 0f, -0.16f * (gather + push)), 20f * push, 24f * (gather + push));
                body.Arm(1, 14f * gather + 86f * push, 12f, 12f + 84f * gather, 12f * gather + tremble);
                body.Hand(1, -10f * gather - 74f * push, 60f * gather);
                body.Fingers(1, 24f + 16f * gather - 16f * push);
                body.Arm(-1, 52f * gather - 16f * push, 8f, 12f + 78f * gather + 24f * push, 42f * gather - tremble);
                body.Hand(-1, 12f * gather, -10f);
            }
        );
        clip.events =
        [
            Call("_playeffect", 0.2f, Gathering),
            Call("playsound", 0.2f, "EFT_Spell_Gather"),
            Call("playeffectend", Release, Gathering),
            Call("playsound", Release, "EFT_Spell_Throw"),
        ];
        return clip;
    }

    static AnimationEvent Call(string method, float time, string text) =>
        new()
        {
            functionName = method,
            time = time,
            stringParameter = text,
        };
}
