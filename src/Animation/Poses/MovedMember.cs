namespace Engine.Animation;

/// <summary>
/// A member of a component that clips move, see <see cref="AnimatedValue"/>. It is set only when it changes, and of its parts only
/// those that clips name.
/// </summary>
sealed class MovedMember
{
    readonly Object owner;
    readonly MemberAccess access;
    readonly Part[] parts;
    readonly float[] numbers;

    /// <summary>What the owner has answered when the numbers were set: angles have several forms.</summary>
    readonly float[] answered;
    readonly float[] present;

    public MovedMember(Object owner, MemberAccess access, string path, int first)
    {
        (this.owner, this.access, Path, First) = (owner, access, path, first);
        parts = new Part[access.Count];
        numbers = new float[access.Count];
        answered = new float[access.Count];
        present = new float[access.Count];
        var rest = access.Read(owner, numbers);
        for (int i = 0; i < parts.Length; i++)
            parts[i] = new() { Rest = numbers[i], RestObject = rest };
        numbers.CopyTo(answered, 0);
    }

    public string Path { get; }

    /// <summary>The place of its first number among those of the rig.</summary>
    public int First { get; }
    public int Count => access.Count;
    public bool IsStepped => access.IsStepped;

    public bool Is(Object other, MemberAccess otherAccess) => access == otherAccess && owner == other;

    /// <summary>What a number was before any clip.</summary>
    public float Rest(int number) => parts[number - First].Rest;

    public void Apply(Pose pose)
    {
        bool changes = false;
        for (int i = 0; i < parts.Length; i++)
            changes |= parts[i].Follow(pose.Numbers[First + i]);
        if (!changes || !owner.Exists())
            return;
        var reference = access.Read(owner, present);
        // Somebody else has set it.
        if (!present.AsSpan().SequenceEqual(answered))
            present.CopyTo(numbers, 0);
        for (int i = 0; i < parts.Length; i++)
            if (parts[i].IsNew)
                (numbers[i], reference, parts[i].IsNew) = (parts[i].Set, parts[i].SetObject, false);
        access.Write(owner, numbers, reference);
        access.Read(owner, answered);
    }

    struct Part
    {
        public float Rest;
        public Object? RestObject;
        public float Set;
        public Object? SetObject;
        public bool IsNew;
        bool isMoved;

        public bool Follow(in NumberPose pose)
        {
            bool moves = pose.Share > 0f;
            if (!moves && !isMoved)
                return false;
            float number = pose.Full(Rest);
            var reference = pose.Full(RestObject);
            IsNew = !isMoved || number != Set || reference != SetObject;
            (Set, SetObject, isMoved) = (number, reference, moves);
            return IsNew;
        }
    }
}
