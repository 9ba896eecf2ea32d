namespace Engine;

/// <summary>A snapshot of a state of a controller's layer. The default value means that there is no state.</summary>
[ScriptApi]
public readonly record struct AnimatorStateInfo
{
    public int shortNameHash { get; init; }

    /// <summary>
    /// Gets the hash of the state's full name, which includes the names of its layer and state machines, such as "Base
    /// Layer.Combat.Hit".
    /// </summary>
    public int fullPathHash { get; init; }

    /// <summary>
    /// Gets the elapsed time as a multiple of the motion's length. The integer part is the number of completed loops, and the
    /// fractional part is the position in the motion.
    /// </summary>
    public float normalizedTime { get; init; }

    /// <summary>Gets the duration of the motion in seconds at the speed of the state, without its speed parameter.</summary>
    public float length { get; init; }
    public bool loop { get; init; }

    /// <summary>Returns whether the state has the given name or full name.</summary>
    public bool IsName(string name) => Animator.StringToHash(name) is var hash && (hash == shortNameHash || hash == fullPathHash);
}
