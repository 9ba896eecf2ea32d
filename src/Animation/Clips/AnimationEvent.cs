namespace Engine;

/// <summary>
/// A moment of a clip at which methods are called: all of this name on the components beside the <see cref="Animator"/>, private
/// ones too. They take the text, the number or nothing.
/// </summary>
[ScriptApi]
[Stored]
public sealed class AnimationEvent
{
    /// <summary>Seconds from the start of the clip.</summary>
    public float time;
    public string functionName = "";

    /// <summary>What the method is called with; where there is none, or the method takes no text, it gets the number.</summary>
    public string? stringParameter;
    public float floatParameter;

    /// <summary>It is a fault when no component has such a method.</summary>
    public bool requiresReceiver = true;
}
