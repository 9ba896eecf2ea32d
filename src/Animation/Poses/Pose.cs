using System.Runtime.Intrinsics;

namespace Engine.Animation;

/// <summary>
/// The combined result of several clips for the bones and values of a rig. It consists of weighted sums and the sums of the
/// weights. Poses can be applied on top of each other; if the weight of a pose is below 1, the pose below it remains partly
/// visible.
/// </summary>
public sealed class Pose(Rig rig)
{
    BonePose[] bones = [];
    NumberPose[] numbers = [];

    internal ReadOnlySpan<BonePose> Bones => bones;
    internal ReadOnlySpan<NumberPose> Numbers => numbers;

    public bool IsEmpty { get; private set; } = true;

    /// <summary>Gets another pose of the same rig for temporary results. Each call returns the same instance.</summary>
    internal Pose TemporaryPose => field ??= new(rig);

    public void Clear()
    {
        if (!IsEmpty)
        {
            Array.Clear(bones);
            Array.Clear(numbers);
        }
        IsEmpty = true;
        EnsureCapacity();
    }

    /// <summary>
    /// Adds a clip at a position from 0 to 1, multiplied by a weight. The sum of all weights should not exceed 1.
    /// </summary>
    public void Add(AnimationClip clip, double normalizedTime, float weight)
    {
        ClipBinding binding = rig.Bind(clip);
        EnsureCapacity();
        IsEmpty = false;
        if (binding.RotationBones.Length > 0)
            AddRotations(binding.RotationBones, clip.Rotations, normalizedTime, weight);
        if (binding.PositionBones.Length > 0)
        {
            clip.Positions.FindPoses(normalizedTime, out var before, out var after, out float fraction);
            for (int i = 0; i < binding.PositionBones.Length; i++)
            {
                if (binding.PositionBones[i] < 0)
                    continue;
                ref BonePose pose = ref bones[binding.PositionBones[i]];
                pose.Position += (before[i] + (after[i] - before[i]) * fraction) * weight;
                pose.PositionWeight += weight;
            }
        }
        if (binding.ScaleBones.Length > 0)
        {
            clip.Scales.FindPoses(normalizedTime, out var before, out var after, out float fraction);
            for (int i = 0; i < binding.ScaleBones.Length; i++)
            {
                if (binding.ScaleBones[i] < 0)
                    continue;
                ref BonePose pose = ref bones[binding.ScaleBones[i]];
                pose.Scale += (before[i] + (after[i] - before[i]) * fraction) * weight;
                pose.ScaleWeight += weight;
            }
        }
        foreach (ref readonly ValueBinding value in binding.Values.AsSpan())
            numbers[value.NumberIndex].Add(value, (float)(normalizedTime * clip.length), weight);
    }

    /// <summary>Applies another pose of the same rig on top of this one.</summary>
    public void Overlay(Pose other, float weight, BoneMask? mask = null)
    {
        if (other.IsEmpty || weight <= 0f)
            return;
        EnsureCapacity();
        other.EnsureCapacity();
        IsEmpty = false;
        bool[]? includedBones = mask is null ? null : rig.GetMaskedBones(mask);
        for (int i = 0; i < bones.Length; i++)
            if (includedBones is null || includedBones[i])
                bones[i].Overlay(other.bones[i], weight);
        foreach (AnimatedMember member in rig.Members)
            if (mask is null || mask.Contains(member.Path))
                for (int i = member.FirstNumber; i < member.FirstNumber + member.Count; i++)
                    numbers[i].Overlay(other.numbers[i], weight);
    }

    /// <summary>Adds another pose of the same rig, multiplied by a weight.</summary>
    internal void Add(Pose other, float weight)
    {
        if (other.IsEmpty || weight <= 0f)
            return;
        EnsureCapacity();
        other.EnsureCapacity();
        IsEmpty = false;
        for (int i = 0; i < bones.Length; i++)
            bones[i].Add(other.bones[i], weight);
        for (int i = 0; i < numbers.Length; i++)
            numbers[i].Add(other.numbers[i], weight);
    }

    /// <summary>Adds the difference between two poses of the same rig, multiplied by a weight.</summary>
    public void AddDifference(Pose from, Pose to, float weight, BoneMask? mask = null)
    {
        if (to.IsEmpty || weight <= 0f)
            return;
        EnsureCapacity();
        from.EnsureCapacity();
        to.EnsureCapacity();
        IsEmpty = false;
        bool[]? includedBones = mask is null ? null : rig.GetMaskedBones(mask);
        for (int i = 0; i < bones.Length; i++)
            if (includedBones is null || includedBones[i])
                bones[i].Add(from.bones[i], to.bones[i], weight, rig.Bones[i]);
        foreach (AnimatedMember member in rig.Members)
            if (mask is null || mask.Contains(member.Path))
                for (int i = member.FirstNumber; i < member.FirstNumber + member.Count; i++)
                    numbers[i].Add(from.numbers[i], to.numbers[i], weight, member.GetInitialValue(i));
    }

    void AddRotations(int[] boneIndices, BoneTracks tracks, double normalizedTime, float weight)
    {
        tracks.FindPoses(normalizedTime, out var before, out var after, out float fraction);
        for (int i = 0; i < boneIndices.Length; i++)
        {
            if (boneIndices[i] < 0)
                continue;
            ref BonePose pose = ref bones[boneIndices[i]];
            var rotation = before[i] + (after[i] - before[i]) * fraction;
            // The interpolated quaternion is slightly too short. This approximation restores a length of nearly 1.
            rotation *= 1.5f - 0.5f * Vector128.Dot(rotation, rotation);
            pose.Rotation += rotation * (Vector128.Dot(pose.Rotation, rotation) < 0f ? -weight : weight);
            pose.RotationWeight += weight;
        }
    }

    /// <summary>Resizes the arrays, because the rig grows when new clips are played.</summary>
    void EnsureCapacity()
    {
        if (bones.Length < rig.Bones.Length)
            Array.Resize(ref bones, rig.Bones.Length);
        if (numbers.Length < rig.NumberCount)
            Array.Resize(ref numbers, rig.NumberCount);
    }
}
