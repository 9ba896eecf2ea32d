namespace Engine.Animation;

/// <summary>
/// A member of a component that clips move, see <see cref="AnimatedValue"/>. It is set only when it changes, and of its parts only
/// those that clips name.
/// </summary>
sealed class MovedMember
{
    readonly MemberAccess access;
    readonly Part[] parts;
    readonly float[] numbers;

    /// <summary>What the owner has answered when the numbers were set: angles have several forms.</summary>
    readonly float[] answered;
    readonly float[] present;

    public MovedMember(Object owner, MemberAccess access, string path, int first)
    {
        (Owner, this.access, Path, First) = (owner, access, path, first);
        parts = new Part[access.Count];
        numbers = new float[access.Count];
        answered = new float[access.Count];
        present = new float[access.Count];
        NoteRest();
    }

    /// <summary>The same member of a copy of the owner, or of the owner itself.</summary>
    public MovedMember(MovedMember other, Object owner, int first, Func<Object?, Object?> same)
        : this(owner, other.access, other.Path, first)
    {
        parts = Array.ConvertAll(other.parts, part => part with { RestObject = same(part.RestObject) });
        other.numbers.CopyTo(numbers, 0);
        other.answered.CopyTo(answered, 0);
    }

    public Object Owner { get; }
    public string Path { get; }

    /// <summary>The place of its first number among those of the rig.</summary>
    public int First { get; }
    public int Count => access.Count;
    public bool IsStepped => access.IsStepped;

    public bool Is(Object other, MemberAccess otherAccess) => access == otherAccess && Owner == other;

    /// <summary>What a number was before a clip moved it.</summary>
    public float Rest(int number) => parts[number - First].Rest;

    /// <summary>Notes what the numbers are that nothing moves.</summary>
    public void NoteRest()
    {
        if (!Owner.Exists() || Array.TrueForAll(parts, static part => part.IsMoved))
            return;
        var reference = Read();
        for (int i = 0; i < parts.Length; i++)
            if (!parts[i].IsMoved)
                (parts[i].Rest, parts[i].RestObject) = (numbers[i], reference);
    }

    public static Transform PlaceOf(Object owner) => (owner as Component)?.transform ?? ((SceneObject)owner).transform;

    public void Apply(Pose pose, Transform figure)
    {
        if (!Owner.Exists() || !PlaceOf(Owner).IsChildOf(figure))
            return;
        bool changes = false;
        for (int i = 0; i < parts.Length; i++)
            changes |= parts[i].Follow(pose.Numbers[First + i]);
        if (!changes)
            return;
        var reference = Read();
        for (int i = 0; i < parts.Length; i++)
            if (parts[i].IsNew)
                (numbers[i], reference, parts[i].IsNew) = (parts[i].Set, parts[i].SetObject, false);
        access.Write(Owner, numbers, reference);
        access.Read(Owner, answered);
    }

    /// <summary>The reference, if it is one. Numbers that somebody else has set since are taken over.</summary>
    Object? Read()
    {
        var reference = access.Read(Owner, present);
        if (!present.AsSpan().SequenceEqual(answered))
        {
            present.CopyTo(numbers, 0);
            present.CopyTo(answered, 0);
        }
        return reference;
    }

    struct Part
    {
        public float Rest;
        public Object? RestObject;
        public float Set;
        public Object? SetObject;
        public bool IsNew;

        public bool IsMoved { get; private set; }

        public bool Follow(in NumberPose pose)
        {
            bool moves = pose.Share > 0f;
            if (!moves && !IsMoved)
                return false;
            float number = pose.Full(Rest);
            var reference = pose.Full(RestObject);
            IsNew = !IsMoved || number != Set || reference != SetObject;
            (Set, SetObject, IsMoved) = (number, reference, moves);
            return IsNew;
        }
    }
}
