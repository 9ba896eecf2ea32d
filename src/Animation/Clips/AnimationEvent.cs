namespace Engine;

/// <summary>
/// Calls methods at a certain time of an animation clip. All methods with the given name on the components of the
/// <see cref="Animator"/>'s object are called, including private ones. They can have a string, a number or no parameter.
/// </summary>
[ScriptApi]
[Stored]
public sealed class AnimationEvent
{
    /// <summary>The time in seconds from the start of the clip.</summary>
    public float time;
    public string functionName = "";

    /// <summary>
    /// The argument of the method. If it is null or the method has no string parameter, the method receives
    /// <see cref="floatParameter"/>.
    /// </summary>
    public string? stringParameter;
    public float floatParameter;

    /// <summary>Whether an error is logged if no component has the method.</summary>
    public bool requiresReceiver = true;
}
