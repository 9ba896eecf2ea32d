using System.Text;

namespace Engine.Sound;

/// <summary>A named event that the game posts: a list of actions that are executed in order.</summary>
[Stored]
public sealed class SoundEvent
{
    public string name = "";
    public List<SoundAction> actions = [];

    /// <summary>Returns the ID of an event, which is a hash of its name. The case of the name does not matter.</summary>
    public static uint GetId(string name)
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

    /// <summary>
    /// The name of the sound, group or parameter. If it is empty, Stop, Pause and Resume affect all sounds of the object.
    /// </summary>
    public string name = "";

    /// <summary>The new value of a state, switch or parameter.</summary>
    public string value = "";

    /// <summary>The duration of the fade in seconds.</summary>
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
