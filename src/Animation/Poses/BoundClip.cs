namespace Engine.Animation;

/// <summary>Maps the bones and values of a clip to those of a rig. Missing ones are logged once per clip.</summary>
sealed class BoundClip
{
    public BoundClip(AnimationClip clip, Rig rig)
    {
        Edition = clip.Edition;
        var missing = new List<string>();
        Turns = Find(clip.Turns.Bones, rig, missing);
        Places = Find(clip.Places.Bones, rig, missing);
        Sizes = Find(clip.Sizes.Bones, rig, missing);
        var found = new List<BoundValue>();
        foreach (AnimatedValue value in clip.Values)
        {
            if (rig.MemberOf(value, out int part) is { } member)
                found.Add(new(member.First + part, value, KindOf(value, member)));
            else
                missing.Add($"{value.path}: {value.component}.{value.property}");
        }
        Values = [.. found];
        clip.ReportMissing(missing, Turns.Length + Places.Length + Sizes.Length + clip.Values.Count, rig.Root);
    }

    /// <summary>Gets the edition of the clip for which the mapping was created.</summary>
    public int Edition { get; }

    /// <summary>Gets the indices of the clip's bones in the rig, or -1 for missing bones.</summary>
    public int[] Turns { get; }
    public int[] Places { get; }
    public int[] Sizes { get; }
    public BoundValue[] Values { get; }

    static NumberKind KindOf(AnimatedValue value, MovedMember member) =>
        value.property.Contains("eulerAngles", StringComparison.OrdinalIgnoreCase) ? NumberKind.Angle
        : member.IsStepped ? NumberKind.Stepped
        : NumberKind.Plain;

    static int[] Find(string[] bones, Rig rig, List<string> missing)
    {
        int[] places = Array.ConvertAll(bones, rig.BoneAt);
        for (int i = 0; i < places.Length; i++)
            if (places[i] < 0)
                missing.Add(bones[i]);
        return places;
    }
}

/// <param name="Number">The index in the list of the rig's numbers.</param>
readonly record struct BoundValue(int Number, AnimatedValue Value, NumberKind Kind);
