namespace Engine;

/// <summary>
/// Calls a method at a certain time of an animation clip. All components of the <see cref="Animator"/>'s object are searched
/// for a method with the given name. The method can be private, and can have a string, a number or no parameter.
/// </summary>
[ScriptApi]
[Stored]
public sealed class AnimationEvent
{
    /// <summary>The time in seconds from the start of the clip.</summary>
    public float time;
    public string functionName = "";

    /// <summary>
    /// The argument for a method with a string parameter. A method with a number parameter receives
    /// <see cref="floatParameter"/> instead.
    /// </summary>
    public string? stringParameter;
    public float floatParameter;

    /// <summary>Whether an error is logged if no component has the method.</summary>
    public bool requiresReceiver = true;
}
