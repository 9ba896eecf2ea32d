namespace Engine;

/// <summary>What a layer of a controller plays, as of its last evaluation. The default stands for no state.</summary>
[ScriptApi]
public readonly record struct AnimatorStateInfo
{
    /// <summary>Of the state's own name.</summary>
    public int shortNameHash { get; init; }

    /// <summary>Of its name with those of the layer and the machines around it, such as "Base Layer.Combat.Hit".</summary>
    public int fullPathHash { get; init; }

    /// <summary>How often the motion has been played through; the part behind the point is the place in it.</summary>
    public float normalizedTime { get; init; }

    /// <summary>Seconds that the motion takes at the state's own speed.</summary>
    public float length { get; init; }
    public bool loop { get; init; }

    /// <summary>Whether the state has this name, or this full one.</summary>
    public bool IsName(string name) => Animator.StringToHash(name) is var hash && (hash == shortNameHash || hash == fullPathHash);
}
