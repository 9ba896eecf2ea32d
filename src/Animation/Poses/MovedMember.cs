namespace Engine.Animation;

/// <summary>
/// A member of a component that clips animate, see <see cref="AnimatedValue"/>. The member is only set when its value changes. If
/// it consists of several numbers, only the animated ones are changed.
/// </summary>
sealed class MovedMember
{
    readonly MemberAccess access;
    readonly Part[] parts;
    readonly float[] numbers;

    /// <summary>
    /// The values that the owner returned after they were last set. They can differ from the set values, because angles have
    /// several equal forms.
    /// </summary>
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

    /// <summary>Creates the same member for a copy of the owner, or for the owner itself.</summary>
    public MovedMember(MovedMember other, Object owner, int first, Func<Object?, Object?> same)
        : this(owner, other.access, other.Path, first)
    {
        parts = Array.ConvertAll(other.parts, part => part with { RestObject = same(part.RestObject) });
        other.numbers.CopyTo(numbers, 0);
        other.answered.CopyTo(answered, 0);
    }

    public Object Owner { get; }
    public string Path { get; }

    /// <summary>Gets the index of the first number in the list of the rig's numbers.</summary>
    public int First { get; }
    public int Count => access.Count;
    public bool IsStepped => access.IsStepped;

    public bool Is(Object other, MemberAccess otherAccess) => access == otherAccess && Owner == other;

    /// <summary>Returns the value that a number had before a clip animated it.</summary>
    public float Rest(int number) => parts[number - First].Rest;

    /// <summary>Stores the current values of the numbers that no clip animates. They are restored after an animation.</summary>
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

    /// <summary>
    /// Reads the member and returns its value if it is a reference. Numbers that other code has changed are updated.
    /// </summary>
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
