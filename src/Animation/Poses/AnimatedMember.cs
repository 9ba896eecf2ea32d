namespace Engine.Animation;

/// <summary>
/// A member of a component that clips animate, see <see cref="AnimatedValue"/>. The member is only set when its value changes. If
/// it consists of several numbers, only the animated ones are changed.
/// </summary>
sealed class AnimatedMember
{
    readonly MemberAccess access;
    readonly NumberState[] states;
    readonly float[] values;

    /// <summary>
    /// The values that the owner returned after they were last set. They can differ from the set values, because angles have
    /// several equal forms.
    /// </summary>
    readonly float[] returnedValues;
    readonly float[] currentValues;

    public AnimatedMember(Object owner, MemberAccess access, string path, int firstNumber)
    {
        (Owner, this.access, Path, FirstNumber) = (owner, access, path, firstNumber);
        states = new NumberState[access.Count];
        values = new float[access.Count];
        returnedValues = new float[access.Count];
        currentValues = new float[access.Count];
        StoreInitialValues();
    }

    /// <summary>Creates the same member for a copy of the owner, or for the owner itself.</summary>
    public AnimatedMember(AnimatedMember other, Object owner, int firstNumber, Func<Object?, Object?> getCounterpart)
        : this(owner, other.access, other.Path, firstNumber)
    {
        states = Array.ConvertAll(
            other.states,
            state => state with { InitialReference = getCounterpart(state.InitialReference) }
        );
        other.values.CopyTo(values, 0);
        other.returnedValues.CopyTo(returnedValues, 0);
    }

    public Object Owner { get; }
    public string Path { get; }

    /// <summary>Gets the index of the member's first number in <see cref="Pose.Numbers"/>.</summary>
    public int FirstNumber { get; }
    public int Count => access.Count;
    public bool IsStepped => access.IsStepped;

    public bool Matches(Object other, MemberAccess otherAccess) => access == otherAccess && Owner == other;

    /// <summary>Returns the value that a number had before a clip animated it.</summary>
    public float GetInitialValue(int number) => states[number - FirstNumber].InitialValue;

    /// <summary>Stores the current values of the numbers that no clip animates. They are restored after an animation.</summary>
    public void StoreInitialValues()
    {
        if (!Owner.Exists() || Array.TrueForAll(states, static state => state.IsAnimated))
            return;
        var reference = Read();
        for (int i = 0; i < states.Length; i++)
            if (!states[i].IsAnimated)
                (states[i].InitialValue, states[i].InitialReference) = (values[i], reference);
    }

    public static Transform GetTransform(Object owner) => (owner as Component)?.transform ?? ((SceneObject)owner).transform;

    public void Apply(Pose pose, Transform root)
    {
        if (!Owner.Exists() || !GetTransform(Owner).IsChildOf(root))
            return;
        bool hasChanges = false;
        for (int i = 0; i < states.Length; i++)
            hasChanges |= states[i].Update(pose.Numbers[FirstNumber + i]);
        if (!hasChanges)
            return;
        var reference = Read();
        for (int i = 0; i < states.Length; i++)
            if (states[i].HasChanged)
                (values[i], reference, states[i].HasChanged) = (states[i].AppliedValue, states[i].AppliedReference, false);
        access.Write(Owner, values, reference);
        access.Read(Owner, returnedValues);
    }

    /// <summary>
    /// Reads the member and returns its value if it is a reference. If other code has changed the numbers of the member, they
    /// replace the stored <see cref="values"/>.
    /// </summary>
    Object? Read()
    {
        var reference = access.Read(Owner, currentValues);
        if (!currentValues.AsSpan().SequenceEqual(returnedValues))
        {
            currentValues.CopyTo(values, 0);
            currentValues.CopyTo(returnedValues, 0);
        }
        return reference;
    }

    struct NumberState
    {
        public float InitialValue;
        public Object? InitialReference;
        public float AppliedValue;
        public Object? AppliedReference;
        public bool HasChanged;

        public bool IsAnimated { get; private set; }

        public bool Update(in NumberPose pose)
        {
            bool isAnimated = pose.Weight > 0f;
            if (!isAnimated && !IsAnimated)
                return false;
            float number = pose.GetValue(InitialValue);
            var reference = pose.GetValue(InitialReference);
            HasChanged = !IsAnimated || number != AppliedValue || reference != AppliedReference;
            (AppliedValue, AppliedReference, IsAnimated) = (number, reference, isAnimated);
            return HasChanged;
        }
    }
}
