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

    /// <summary>Gets a second pose of the same rig for temporary use. It is reused.</summary>
    internal Pose Over => field ??= new(rig);

    public void Clear()
    {
        if (!IsEmpty)
        {
            Array.Clear(bones);
            Array.Clear(numbers);
        }
        IsEmpty = true;
        MakeRoom();
    }

    /// <summary>
    /// Adds a clip at a position from 0 to 1, multiplied by a weight. The sum of all weights should not exceed 1.
    /// </summary>
    public void Add(AnimationClip clip, double place, float share)
    {
        BoundClip bound = rig.Bind(clip);
        MakeRoom();
        IsEmpty = false;
        if (bound.Turns.Length > 0)
            AddTurns(bound.Turns, clip.Turns, place, share);
        if (bound.Places.Length > 0)
        {
            clip.Places.Find(place, out var before, out var after, out float along);
            for (int i = 0; i < bound.Places.Length; i++)
            {
                if (bound.Places[i] < 0)
                    continue;
                ref BonePose pose = ref bones[bound.Places[i]];
                pose.Place += (before[i] + (after[i] - before[i]) * along) * share;
                pose.PlaceShare += share;
            }
        }
        if (bound.Sizes.Length > 0)
        {
            clip.Sizes.Find(place, out var before, out var after, out float along);
            for (int i = 0; i < bound.Sizes.Length; i++)
            {
                if (bound.Sizes[i] < 0)
                    continue;
                ref BonePose pose = ref bones[bound.Sizes[i]];
                pose.Size += (before[i] + (after[i] - before[i]) * along) * share;
                pose.SizeShare += share;
            }
        }
        foreach (ref readonly BoundValue value in bound.Values.AsSpan())
            numbers[value.Number].Add(value, (float)(place * clip.length), share);
    }

    /// <summary>Applies another pose of the same rig on top of this one.</summary>
    public void Lay(Pose over, float weight, BoneMask? mask = null)
    {
        if (over.IsEmpty || weight <= 0f)
            return;
        MakeRoom();
        over.MakeRoom();
        IsEmpty = false;
        bool[]? held = mask is null ? null : rig.BonesIn(mask);
        for (int i = 0; i < bones.Length; i++)
            if (held is null || held[i])
                bones[i].Lay(over.bones[i], weight);
        foreach (MovedMember member in rig.Members)
            if (mask is null || mask.Contains(member.Path))
                for (int i = member.First; i < member.First + member.Count; i++)
                    numbers[i].Lay(over.numbers[i], weight);
    }

    /// <summary>Adds another pose of the same rig, multiplied by a weight.</summary>
    internal void Add(Pose other, float share)
    {
        if (other.IsEmpty || share <= 0f)
            return;
        MakeRoom();
        other.MakeRoom();
        IsEmpty = false;
        for (int i = 0; i < bones.Length; i++)
            bones[i].Add(other.bones[i], share);
        for (int i = 0; i < numbers.Length; i++)
            numbers[i].Add(other.numbers[i], share);
    }

    /// <summary>Adds the difference between two poses of the same rig.</summary>
    public void LayMovement(Pose from, Pose to, float weight, BoneMask? mask = null)
    {
        if (to.IsEmpty || weight <= 0f)
            return;
        MakeRoom();
        from.MakeRoom();
        to.MakeRoom();
        IsEmpty = false;
        bool[]? held = mask is null ? null : rig.BonesIn(mask);
        for (int i = 0; i < bones.Length; i++)
            if (held is null || held[i])
                bones[i].Add(from.bones[i], to.bones[i], weight, rig.Bones[i]);
        foreach (MovedMember member in rig.Members)
            if (mask is null || mask.Contains(member.Path))
                for (int i = member.First; i < member.First + member.Count; i++)
                    numbers[i].Add(from.numbers[i], to.numbers[i], weight, member.Rest(i));
    }

    void AddTurns(int[] places, BoneTracks turns, double place, float share)
    {
        turns.Find(place, out var before, out var after, out float along);
        for (int i = 0; i < places.Length; i++)
        {
            if (places[i] < 0)
                continue;
            ref BonePose pose = ref bones[places[i]];
            var turn = before[i] + (after[i] - before[i]) * along;
            // The interpolated quaternion is slightly too short. This approximation restores a length of nearly 1.
            turn *= 1.5f - 0.5f * Vector128.Dot(turn, turn);
            pose.Turn += turn * (Vector128.Dot(pose.Turn, turn) < 0f ? -share : share);
            pose.TurnShare += share;
        }
    }

    /// <summary>Resizes the arrays, because the rig grows when new clips are played.</summary>
    void MakeRoom()
    {
        if (bones.Length < rig.Bones.Length)
            Array.Resize(ref bones, rig.Bones.Length);
        if (numbers.Length < rig.NumberCount)
            Array.Resize(ref numbers, rig.NumberCount);
    }
}
