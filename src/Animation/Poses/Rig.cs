using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using System.Runtime.Intrinsics;

namespace Engine.Animation;

/// <summary>
/// The animated objects and values below a root object. Each one is added when a clip first refers to it. The rig stores their
/// initial values and restores them after the animations.
/// </summary>
public sealed class Rig(Transform root)
{
    readonly List<Bone> bones = [];
    readonly Dictionary<string, int> boneIndices = [];
    readonly List<AnimatedMember> members = [];
    readonly ConditionalWeakTable<AnimationClip, ClipBinding> clipBindings = [];
    readonly Dictionary<BoneMask, bool[]> maskedBones = [];

    /// <summary>Gets the current transform of the root object, because the original one may have been replaced.</summary>
    internal Transform Root => root.sceneObject.transform;
    internal Span<Bone> Bones => CollectionsMarshal.AsSpan(bones);
    internal Span<AnimatedMember> Members => CollectionsMarshal.AsSpan(members);

    /// <summary>Gets the total count of numbers in all members.</summary>
    internal int NumberCount { get; private set; }

    /// <summary>
    /// Creates the rig of a copied character, or a new rig for the same character after some of its parts have been replaced. The
    /// initial values are taken over, so that they can be restored even if the character was copied during an animation.
    /// </summary>
    internal Rig CreateFor(Transform character, CopyMap? copies = null)
    {
        var rig = new Rig(character);
        foreach (Bone bone in bones)
            if (GetCounterpart(bone.Transform) is Transform counterpart && counterpart == rig.FindTransform(bone.Path))
                rig.Add(bone with { Transform = counterpart });
        foreach (AnimatedMember member in members)
            if (
                GetCounterpart(member.Owner) is { } counterpart
                && AnimatedMember.GetTransform(counterpart) == rig.FindTransform(member.Path)
            )
                rig.Add(new AnimatedMember(member, counterpart, rig.NumberCount, GetCounterpart));
        return rig;

        Object? GetCounterpart(Object? original) => copies is null ? original : copies.GetCopy(original);
    }

    /// <summary>
    /// Stores the current values of everything that no clip animates. Call this before each pose, because other code may have
    /// changed them.
    /// </summary>
    internal void StoreInitialValues()
    {
        foreach (ref Bone bone in Bones)
            bone.StoreInitialValues();
        foreach (AnimatedMember member in Members)
            member.StoreInitialValues();
    }

    /// <summary>
    /// Applies a pose. Values that the pose no longer contains are restored once. Objects that are no longer below the root, such
    /// as a thrown weapon, are not changed.
    /// </summary>
    public void Apply(Pose pose)
    {
        Transform character = Root;
        var bones = Bones;
        var poses = pose.Bones;
        for (int i = 0; i < bones.Length; i++)
            if (bones[i].IsBelow(character))
                bones[i].Apply(poses[i]);
        // The setter of a member may start an animation that adds members, so do not use a span here.
        for (int i = 0; i < members.Count; i++)
            members[i].Apply(pose, character);
    }

    internal ClipBinding Bind(AnimationClip clip)
    {
        if (clipBindings.TryGetValue(clip, out var binding) && binding.ClipVersion == clip.Version)
            return binding;
        binding = new(clip, this);
        clipBindings.AddOrUpdate(clip, binding);
        return binding;
    }

    /// <summary>
    /// Returns the index of the bone at the path, which is added if necessary. Returns -1 if there is no object at the path.
    /// </summary>
    internal int GetBone(string path)
    {
        if (boneIndices.TryGetValue(path, out int index))
            return index;
        if (FindTransform(path) is not { } transform)
            return -1;
        Add(new Bone(transform, path));
        return bones.Count - 1;
    }

    /// <summary>
    /// Returns the member that a value of a clip animates, and the index of the number in it. Returns null if there is no such
    /// member.
    /// </summary>
    internal AnimatedMember? GetMember(AnimatedValue value, out int valueIndex)
    {
        valueIndex = 0;
        if (FindTransform(value.path) is not { } transform)
            return null;
        Object owner = transform.sceneObject;
        if (MemberAccess.Find(ref owner, value, out valueIndex) is not { } access)
            return null;
        foreach (AnimatedMember existing in members)
            if (existing.Matches(owner, access))
                return existing;
        var member = new AnimatedMember(owner, access, value.path, NumberCount);
        Add(member);
        return member;
    }

    /// <summary>Returns for each bone whether the mask contains it.</summary>
    internal bool[] GetMaskedBones(BoneMask mask)
    {
        if (!maskedBones.TryGetValue(mask, out bool[]? result))
            maskedBones.Add(mask, result = [.. bones.Select(bone => mask.Contains(bone.Path))]);
        return result;
    }

    void Add(Bone bone)
    {
        bone.StoreInitialValues();
        maskedBones.Clear();
        boneIndices.Add(bone.Path, bones.Count);
        bones.Add(bone);
    }

    void Add(AnimatedMember member)
    {
        NumberCount += member.Count;
        members.Add(member);
    }

    Transform? FindTransform(string path) => path == "" ? Root : Root.Find(path);
}

/// <summary>An object whose transform is animated by clips, and its initial values.</summary>
struct Bone(Transform transform, string path)
{
    Vector128<float> initialRotation;
    Vector128<float> initialPosition;
    Vector128<float> initialScale;
    bool isRotationAnimated;
    bool isPositionAnimated;
    bool isScaleAnimated;

    public Transform Transform { get; init; } = transform;
    public readonly string Path => path;

    /// <summary>Stores the current values that no clip animates.</summary>
    public void StoreInitialValues()
    {
        if (!isRotationAnimated)
            initialRotation = Unsafe.BitCast<Quaternion, Vector128<float>>(Transform.localRotation);
        if (!isPositionAnimated)
            initialPosition = ToVector128(Transform.localPosition);
        if (!isScaleAnimated)
            initialScale = ToVector128(Transform.localScale);
    }

    public readonly bool IsBelow(Transform character) => Transform.Exists() && Transform.IsChildOf(character);

    public void Apply(in BonePose pose)
    {
        if (pose.RotationWeight > 0f || isRotationAnimated)
            Transform.localRotation = Unsafe.BitCast<Vector128<float>, Quaternion>(GetRotation(pose));
        if (pose.PositionWeight > 0f || isPositionAnimated)
            Transform.localPosition = ToVector3(GetPosition(pose));
        if (pose.ScaleWeight > 0f || isScaleAnimated)
            Transform.localScale = ToVector3(GetScale(pose));
        (isRotationAnimated, isPositionAnimated, isScaleAnimated) = (
            pose.RotationWeight > 0f,
            pose.PositionWeight > 0f,
            pose.ScaleWeight > 0f
        );
    }

    /// <summary>Returns the rotation of a pose, blended with the initial rotation if the weight of the pose is below 1.</summary>
    public readonly Vector128<float> GetRotation(in BonePose pose)
    {
        var sum = pose.Rotation;
        if (pose.RotationWeight < BonePose.FullWeight)
            sum +=
                initialRotation
                * (Vector128.Dot(sum, initialRotation) < 0f ? pose.RotationWeight - 1f : 1f - pose.RotationWeight);
        float length = Vector128.Dot(sum, sum);
        return length > 1e-12f ? sum / MathF.Sqrt(length) : initialRotation;
    }

    public readonly Vector128<float> GetPosition(in BonePose pose) =>
        pose.PositionWeight < BonePose.FullWeight ? pose.Position + initialPosition * (1f - pose.PositionWeight) : pose.Position;

    public readonly Vector128<float> GetScale(in BonePose pose) =>
        pose.ScaleWeight < BonePose.FullWeight ? pose.Scale + initialScale * (1f - pose.ScaleWeight) : pose.Scale;

    static Vector128<float> ToVector128(Vector3 value) => Vector128.Create(value.x, value.y, value.z, 0f);

    static Vector3 ToVector3(Vector128<float> value) => Unsafe.As<Vector128<float>, Vector3>(ref value);
}
