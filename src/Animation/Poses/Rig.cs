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
    readonly Dictionary<string, int> bonePlaces = [];
    readonly List<MovedMember> members = [];
    readonly ConditionalWeakTable<AnimationClip, BoundClip> clips = [];
    readonly Dictionary<BoneMask, bool[]> masks = [];

    /// <summary>Gets the current transform of the root object, because the original one may have been replaced.</summary>
    internal Transform Root => root.sceneObject.transform;
    internal Span<Bone> Bones => CollectionsMarshal.AsSpan(bones);
    internal Span<MovedMember> Members => CollectionsMarshal.AsSpan(members);

    /// <summary>Gets the total count of numbers in all members.</summary>
    internal int NumberCount { get; private set; }

    /// <summary>
    /// Creates the rig of a copied character, or a new rig for the same character after some of its parts have been replaced. The
    /// initial values are taken over, so that they can be restored even if the character was copied during an animation.
    /// </summary>
    internal Rig For(Transform figure, CopiedObjects? copies = null)
    {
        var rig = new Rig(figure);
        foreach (Bone bone in bones)
            if (Same(bone.Transform) is Transform own && own == rig.ObjectAt(bone.Path))
                rig.Add(bone with { Transform = own });
        foreach (MovedMember member in members)
            if (Same(member.Owner) is { } own && MovedMember.PlaceOf(own) == rig.ObjectAt(member.Path))
                rig.Add(new MovedMember(member, own, rig.NumberCount, Same));
        return rig;

        Object? Same(Object? thing) => copies is null ? thing : copies.Of(thing);
    }

    /// <summary>
    /// Stores the current values of everything that no clip animates. Call this before each pose, because other code may have
    /// changed them.
    /// </summary>
    internal void NoteRest()
    {
        foreach (ref Bone bone in Bones)
            bone.NoteRest();
        foreach (MovedMember member in Members)
            member.NoteRest();
    }

    /// <summary>
    /// Applies a pose. Values that the pose no longer contains are restored once. Objects that are no longer below the root, such
    /// as a thrown weapon, are not changed.
    /// </summary>
    public void Apply(Pose pose)
    {
        Transform figure = Root;
        var bones = Bones;
        var poses = pose.Bones;
        for (int i = 0; i < bones.Length; i++)
            if (bones[i].IsOn(figure))
                bones[i].Apply(poses[i]);
        // The setter of a member may start an animation that adds members, so do not use a span here.
        for (int i = 0; i < members.Count; i++)
            members[i].Apply(pose, figure);
    }

    internal BoundClip Bind(AnimationClip clip)
    {
        if (clips.TryGetValue(clip, out var bound) && bound.Edition == clip.Edition)
            return bound;
        bound = new(clip, this);
        clips.AddOrUpdate(clip, bound);
        return bound;
    }

    /// <summary>
    /// Returns the index of the bone at the path, which is added if necessary. Returns -1 if there is no object at the path.
    /// </summary>
    internal int BoneAt(string path)
    {
        if (bonePlaces.TryGetValue(path, out int place))
            return place;
        if (ObjectAt(path) is not { } found)
            return -1;
        Add(new Bone(found, path));
        return bones.Count - 1;
    }

    /// <summary>
    /// Returns the member that a value of a clip animates, and the index of the number in it. Returns null if there is no such
    /// member.
    /// </summary>
    internal MovedMember? MemberOf(AnimatedValue value, out int part)
    {
        part = 0;
        if (ObjectAt(value.path) is not { } found)
            return null;
        Object owner = found.sceneObject;
        if (MemberAccess.Find(ref owner, value, out part) is not { } access)
            return null;
        foreach (MovedMember known in members)
            if (known.Is(owner, access))
                return known;
        var member = new MovedMember(owner, access, value.path, NumberCount);
        Add(member);
        return member;
    }

    /// <summary>Returns for each bone whether the mask contains it.</summary>
    internal bool[] BonesIn(BoneMask mask)
    {
        if (!masks.TryGetValue(mask, out bool[]? held))
            masks.Add(mask, held = [.. bones.Select(bone => mask.Contains(bone.Path))]);
        return held;
    }

    void Add(Bone bone)
    {
        bone.NoteRest();
        masks.Clear();
        bonePlaces.Add(bone.Path, bones.Count);
        bones.Add(bone);
    }

    void Add(MovedMember member)
    {
        NumberCount += member.Count;
        members.Add(member);
    }

    Transform? ObjectAt(string path) => path == "" ? Root : Root.Find(path);
}

/// <summary>An object whose transform is animated by clips, and its initial values.</summary>
struct Bone(Transform transform, string path)
{
    Vector128<float> turn;
    Vector128<float> place;
    Vector128<float> size;
    bool isTurned;
    bool isMoved;
    bool isSized;

    public Transform Transform { get; init; } = transform;
    public readonly string Path => path;

    /// <summary>Stores the current values that no clip animates.</summary>
    public void NoteRest()
    {
        if (!isTurned)
            turn = Unsafe.BitCast<Quaternion, Vector128<float>>(Transform.localRotation);
        if (!isMoved)
            place = Wide(Transform.localPosition);
        if (!isSized)
            size = Wide(Transform.localScale);
    }

    public readonly bool IsOn(Transform figure) => Transform.Exists() && Transform.IsChildOf(figure);

    public void Apply(in BonePose pose)
    {
        if (pose.TurnShare > 0f || isTurned)
            Transform.localRotation = Unsafe.BitCast<Vector128<float>, Quaternion>(FullTurn(pose));
        if (pose.PlaceShare > 0f || isMoved)
            Transform.localPosition = Narrow(FullPlace(pose));
        if (pose.SizeShare > 0f || isSized)
            Transform.localScale = Narrow(FullSize(pose));
        (isTurned, isMoved, isSized) = (pose.TurnShare > 0f, pose.PlaceShare > 0f, pose.SizeShare > 0f);
    }

    /// <summary>Returns the rotation of a pose, blended with the initial rotation if the weight of the pose is below 1.</summary>
    public readonly Vector128<float> FullTurn(in BonePose pose)
    {
        var sum = pose.Turn;
        if (pose.TurnShare < BonePose.Whole)
            sum += turn * (Vector128.Dot(sum, turn) < 0f ? pose.TurnShare - 1f : 1f - pose.TurnShare);
        float length = Vector128.Dot(sum, sum);
        return length > 1e-12f ? sum / MathF.Sqrt(length) : turn;
    }

    public readonly Vector128<float> FullPlace(in BonePose pose) =>
        pose.PlaceShare < BonePose.Whole ? pose.Place + place * (1f - pose.PlaceShare) : pose.Place;

    public readonly Vector128<float> FullSize(in BonePose pose) =>
        pose.SizeShare < BonePose.Whole ? pose.Size + size * (1f - pose.SizeShare) : pose.Size;

    static Vector128<float> Wide(Vector3 value) => Vector128.Create(value.x, value.y, value.z, 0f);

    static Vector3 Narrow(Vector128<float> value) => Unsafe.As<Vector128<float>, Vector3>(ref value);
}
