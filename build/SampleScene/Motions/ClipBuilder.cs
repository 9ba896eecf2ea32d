using Engine;
using SampleScene.Characters;
using SampleScene.Textures;

namespace SampleScene.Motions;

/// <summary>Creates clips from postures that change over time.</summary>
static class ClipBuilder
{
    const float PosesPerSecond = 20f;

    /// <param name="setPose">Sets the posture for a normalized time from 0 to 1.</param>
    public static AnimationClip CreateClip(string name, float length, bool isLooping, Action<Posture, float> setPose)
    {
        int lastIndex = Math.Max(1, (int)MathF.Round(length * PosesPerSecond));
        Bone[] movedBones = [.. Skeleton.All.Where(bone => !bone.Name.StartsWith("fx"))];
        var rotations = new List<Quaternion>();
        var positions = new List<Vector3>();
        for (int i = 0; i <= lastIndex; i++)
        {
            var posture = new Posture();
            setPose(posture, (float)i / lastIndex);
            posture.SolveLegs();
            rotations.AddRange(posture.Rotations.Take(movedBones.Length));
            positions.Add(movedBones[0].Start + posture.Hips);
        }
        var clip = new AnimationClip
        {
            name = name,
            length = length,
            isLooping = isLooping,
        };
        string[] paths = Array.ConvertAll(movedBones, bone => bone.Path);
        clip.SetRotations(paths, [.. rotations]);
        clip.SetPositions([paths[0]], [.. positions]);
        return clip;
    }

    /// <summary>Returns a value that rises smoothly from 0 to 1 between two times.</summary>
    public static float Ease(float start, float end, float time) => SurfaceTextures.SmoothStep(start, end, time);

    /// <summary>
    /// Returns a value that rises from 0 to 1 between the first two times, and falls back to 0 between the last two.
    /// </summary>
    public static float RiseAndFall(float a, float b, float c, float d, float time) => Ease(a, b, time) * (1f - Ease(c, d, time));

    public static float Wave(float turns) => MathF.Sin(turns * MathF.Tau);

    public static float Mix(float a, float b, float t) => a + (b - a) * t;
}
