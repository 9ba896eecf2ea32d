/*
 * Poses a backward fall and a jump as functions of normalized time. CreateDeath builds its clip
 * through CreateClip, while Jump only poses one body, so a caller hands it to CreateClip as the
 * pose function. Both overlap eased phases and place hips and feet; SolveLegs then bends the legs
 * to fit.
 */
using Engine;
using static SampleScene.Motions.ClipBuilder;

namespace SampleScene.Motions;

/// <summary>Creates the motions of characters that fall down dead or jump.</summary>
static class Falling
{
    /// <summary>Creates the clip of a character that falls backward and stays on the ground.</summary>
    public static AnimationClip CreateDeath() =>
        CreateClip(
            "StateDie",
            1.7f,
            false,
            (body, t) =>
            {
                float sink = Ease(0f, 0.62f, t);
                float lie = Ease(0.3f, 0.75f, t);
                // Half a sine wave from t = 0.74 to 0.9 lifts the hips by up to 0.02 as the body
                // lands. The clamp keeps it at zero before and after.
                float bounce = MathF.Sin(Math.Clamp((t - 0.74f) / 0.16f, 0f, 1f) * MathF.PI) * 0.02f;
                body.RotateBone("Hips", -88f * lie);
                body.Hips = new(0f, -0.62f * sink - 0.155f * lie + bounce, -0.26f * sink - 0.12f * lie);
                body.BendBack(20f * sink * (1f - lie), 6f * lie);
                body.RotateBone("Neck", 16f * sink - 10f * lie);
                body.RotateBone("Head", 14f * sink - 14f * lie, 18f * lie);
                foreach (int side in (int[])[1, -1])
                {
                    float ahead = side > 0 ? 0.38f : 0.26f;
                    body.SetFoot(side, new(0.07f * side * lie, 0.02f * lie, ahead * lie), -62f * lie, 24f * side * lie);
                    body.SetArm(side, 35f * sink * (1f - lie), 8f + 34f * lie, 15f + 20f * lie * (side > 0 ? 1f : 0.4f));
                }
            }
        );

    public static void Jump(Posture body, float t)
    {
        // The second crouch would end at 1.2, so the clip stops with the knees still bent.
        float crouch = RiseAndFall(0f, 0.2f, 0.24f, 0.34f, t) + RiseAndFall(0.72f, 0.82f, 0.9f, 1.2f, t);
        float flight = Math.Clamp((t - 0.3f) / 0.46f, 0f, 1f);
        float height = 4f * flight * (1f - flight) * 0.36f;
        body.Hips = new(0f, height - 0.2f * crouch, 0f);
        body.BendBack(22f * crouch);
        foreach (int side in (int[])[1, -1])
        {
            float tuck = MathF.Sin(flight * MathF.PI);
            // The feet rise with the hips, because SolveLegs would pull the hips down to grounded
            // feet. At t = 0.53 the hips are at 0.36 and the feet at 0.46.
            body.SetFoot(side, new(0f, height + tuck * 0.1f, 0f), tuck * 34f, 6f * side, flatToes: false);
            body.SetArm(side, -38f * crouch + 95f * tuck, 12f, 20f + 20f * tuck);
        }
    }
}
