using System.Runtime.Intrinsics;

namespace Engine.Animation;

/// <summary>How some bones turn, move or grow in a clip: poses at even distances, each with one value a bone.</summary>
sealed class BoneTracks
{
    readonly Vector128<float>[] values;

    public BoneTracks(string[] bones, Vector128<float>[] values, bool areTurns, AnimationClip clip)
    {
        if (bones.Length == 0 || values.Length < bones.Length || values.Length % bones.Length != 0)
        {
            if (bones.Length > 0 || values.Length > 0)
                Debug.LogError($"{values.Length} values are no poses of {bones.Length} bones; these stand still", clip);
            (bones, values) = ([], []);
        }
        (Bones, this.values) = (bones, values);
        PoseCount = bones.Length == 0 ? 0 : values.Length / bones.Length;
        if (areTurns)
            TakeShortWays();
    }

    /// <summary>Their paths below the animator.</summary>
    public string[] Bones { get; }
    public int PoseCount { get; }

    /// <summary>The poses before and after a place in the clip, 0 to 1, and how far it lies between them.</summary>
    public void Find(
        double place,
        out ReadOnlySpan<Vector128<float>> before,
        out ReadOnlySpan<Vector128<float>> after,
        out float along
    )
    {
        double pose = place * (PoseCount - 1);
        int first = Math.Clamp((int)pose, 0, Math.Max(PoseCount - 2, 0));
        along = (float)Math.Clamp(pose - first, 0, 1);
        before = values.AsSpan(first * Bones.Length, Bones.Length);
        after = values.AsSpan(Math.Min(first + 1, PoseCount - 1) * Bones.Length, Bones.Length);
    }

    /// <summary>A rotation has two forms; neighbours in the same one can be blended without a look at them.</summary>
    void TakeShortWays()
    {
        for (int i = Bones.Length; i < values.Length; i++)
            if (Vector128.Dot(values[i], values[i - Bones.Length]) < 0f)
                values[i] = -values[i];
    }
}
