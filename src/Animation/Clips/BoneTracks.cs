using System.Runtime.Intrinsics;

namespace Engine.Animation;

/// <summary>
/// The rotations, positions or scales of some bones in a clip: poses at regular intervals, each with one value per bone.
/// </summary>
sealed class BoneTracks
{
    readonly Vector128<float>[] values;

    public BoneTracks(string[] bones, Vector128<float>[] values, bool areRotations, AnimationClip clip)
    {
        if (bones.Length == 0 || values.Length < bones.Length || values.Length % bones.Length != 0)
        {
            if (bones.Length > 0 || values.Length > 0)
                Debug.LogError(
                    $"The clip has {values.Length} values for {bones.Length} bones, which is not a whole number of poses. These bones are not animated.",
                    clip
                );
            (bones, values) = ([], []);
        }
        (Bones, this.values) = (bones, values);
        PoseCount = bones.Length == 0 ? 0 : values.Length / bones.Length;
        if (areRotations)
            UseShortestPaths();
    }

    /// <summary>Gets the paths of the bones below the animator.</summary>
    public string[] Bones { get; }
    public int PoseCount { get; }

    /// <summary>
    /// Finds the poses before and after a position in the clip, and how far the position is between the two poses. The position
    /// and the fraction are from 0 to 1.
    /// </summary>
    public void FindPoses(
        double normalizedTime,
        out ReadOnlySpan<Vector128<float>> before,
        out ReadOnlySpan<Vector128<float>> after,
        out float fraction
    )
    {
        double poseIndex = normalizedTime * (PoseCount - 1);
        int first = Math.Clamp((int)poseIndex, 0, Math.Max(PoseCount - 2, 0));
        fraction = (float)Math.Clamp(poseIndex - first, 0, 1);
        before = values.AsSpan(first * Bones.Length, Bones.Length);
        after = values.AsSpan(Math.Min(first + 1, PoseCount - 1) * Bones.Length, Bones.Length);
    }

    /// <summary>
    /// Negates quaternions where necessary, so that consecutive rotations of a bone can be interpolated along the shortest path
    /// without a check.
    /// </summary>
    void UseShortestPaths()
    {
        for (int i = Bones.Length; i < values.Length; i++)
            if (Vector128.Dot(values[i], values[i - Bones.Length]) < 0f)
                values[i] = -values[i];
    }
}
