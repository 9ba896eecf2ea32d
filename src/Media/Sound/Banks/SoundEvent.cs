using System.Text;

namespace Engine.Sound;

/// <summary>What the game posts by its name: things that are done, in order.</summary>
[Stored]
public sealed class SoundEvent
{
    public string name = "";
    public List<SoundAction> actions = [];

    /// <summary>The number of an event, which depends on nothing but its name, upper or lower case.</summary>
    public static uint IdOf(string name)
    {
        uint hash = 2166136261;
        foreach (byte b in Encoding.UTF8.GetBytes(name.ToLowerInvariant()))
            hash = (hash * 16777619) ^ b;
        return hash;
    }
}

[Stored]
public sealed class SoundAction
{
    public SoundActionKind does;

    /// <summary>The sound, or the group or parameter that is set. Stopping nothing in particular stops all sounds of the object.</summary>
    public string name = "";

    /// <summary>What a state, switch or parameter is set to.</summary>
    public string value = "";

    /// <summary>Seconds in which a sound fades in or out.</summary>
    public float fade;
}

public enum SoundActionKind
{
    Play,
    Stop,
    Pause,
    Resume,
    SetState,
    SetSwitch,
    SetParameter,
}
