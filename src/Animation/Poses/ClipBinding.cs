namespace Engine.Animation;

/// <summary>
/// Maps the bones and values of a clip to those of a rig. Bones and values that the rig does not have are logged once per clip.
/// </summary>
sealed class ClipBinding
{
    public ClipBinding(AnimationClip clip, Rig rig)
    {
        ClipVersion = clip.Version;
        var missing = new List<string>();
        RotationBones = FindBones(clip.Rotations.Bones, rig, missing);
        PositionBones = FindBones(clip.Positions.Bones, rig, missing);
        ScaleBones = FindBones(clip.Scales.Bones, rig, missing);
        var bindings = new List<ValueBinding>();
        foreach (AnimatedValue value in clip.Values)
        {
            if (rig.GetMember(value, out int valueIndex) is { } member)
                bindings.Add(new(member.FirstNumber + valueIndex, value, GetBlendMode(value, member)));
            else
                missing.Add($"{value.path}: {value.component}.{value.property}");
        }
        Values = [.. bindings];
        clip.ReportMissing(
            missing,
            RotationBones.Length + PositionBones.Length + ScaleBones.Length + clip.Values.Count,
            rig.Root
        );
    }

    /// <summary>Gets the version of the clip for which the mapping was created.</summary>
    public int ClipVersion { get; }

    /// <summary>Gets the rig's index of each bone that the clip rotates, or -1 if the rig does not have the bone.</summary>
    public int[] RotationBones { get; }
    public int[] PositionBones { get; }
    public int[] ScaleBones { get; }
    public ValueBinding[] Values { get; }

    static NumberBlendMode GetBlendMode(AnimatedValue value, AnimatedMember member) =>
        value.property.Contains("eulerAngles", StringComparison.OrdinalIgnoreCase) ? NumberBlendMode.Angle
        : member.IsStepped ? NumberBlendMode.Stepped
        : NumberBlendMode.Linear;

    static int[] FindBones(string[] bones, Rig rig, List<string> missing)
    {
        int[] indices = Array.ConvertAll(bones, rig.GetBone);
        for (int i = 0; i < indices.Length; i++)
            if (indices[i] < 0)
                missing.Add(bones[i]);
        return indices;
    }
}

/// <param name="NumberIndex">The index of the number in <see cref="Pose.Numbers"/>.</param>
readonly record struct ValueBinding(int NumberIndex, AnimatedValue Value, NumberBlendMode BlendMode);
