namespace Engine.Animation;

/// <summary>A layer of a controller: a machine of states whose motions lie over those of the layers before.</summary>
[Stored]
public sealed class AnimatorLayer
{
    public string name = "Base Layer";

    /// <summary>How much of it shows, from 0 to 1.</summary>
    public float weight = 1f;

    /// <summary>Its motions are added to what is there, as they differ from their first pose, instead of taking its place.</summary>
    public bool additive;

    /// <summary>The bones that it moves; null for all.</summary>
    public BoneMask? mask;
    public StateMachine machine = new();
}
