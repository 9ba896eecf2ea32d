namespace Engine.Animation;

/// <summary>
/// A layer of a controller. It contains a state machine, whose animations are applied on top of those of the previous layers.
/// </summary>
[Stored]
public sealed class AnimatorLayer
{
    public string name = "Base Layer";

    /// <summary>The initial weight with which the layer affects the pose, from 0 to 1.</summary>
    public float weight = 1f;

    /// <summary>
    /// Whether the layer adds the difference between its current and its first pose, instead of replacing the pose of the
    /// previous layers.
    /// </summary>
    public bool additive;

    /// <summary>The bones that the layer animates, or null for all.</summary>
    public BoneMask? mask;
    public StateMachine machine = new();
}
