using Engine;
using SampleScene.Figures;
using SampleScene.Textures;

namespace SampleScene.Motions;

/// <summary>Creates clips from postures that change over time.</summary>
static class Clip
{
    const float PosesPerSecond = 20f;

    /// <param name="pose">Sets the posture for a normalized time from 0 to 1.</param>
    public static AnimationClip Make(string name, float length, bool loop, Action<Posture, float> pose)
    {
        int last = Math.Max(1, (int)MathF.Round(length * PosesPerSecond));
        Bone[] moved = [.. Bones.All.Where(bone => !bone.Name.StartsWith("fx"))];
        var turns = new List<Quaternion>();
        var places = new List<Vector3>();
        for (int i = 0; i <= last; i++)
        {
            var posture = new Posture();
            pose(posture, (float)i / last);
            posture.Settle();
            turns.AddRange(posture.Turns.Take(moved.Length));
            places.Add(moved[0].Place + posture.Hips);
        }
        var clip = new AnimationClip
        {
            name = name,
            length = length,
            isLooping = loop,
        };
        string[] paths = Array.ConvertAll(moved, bone => bone.Path);
        clip.SetRotations(paths, [.. turns]);
        clip.SetPositions([paths[0]], [.. places]);
        return clip;
    }

    /// <summary>Interpolates smoothly from 0 to 1 between two times.</summary>
    public static float Ease(float from, float to, float time) => Surfaces.Ramp(from, to, time);

    /// <summary>Rises from 0 to 1 between the first two times, and falls back to 0 between the last two.</summary>
    public static float Rise(float a, float b, float c, float d, float time) => Ease(a, b, time) * (1f - Ease(c, d, time));

    public static float Wave(float turns) => MathF.Sin(turns * MathF.Tau);

    public static float Mix(float a, float b, float t) => a + (b - a) * t;
}
