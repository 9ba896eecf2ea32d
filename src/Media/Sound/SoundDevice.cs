namespace Engine.Sound;

/// <summary>What the player hears the game with.</summary>
public static class SoundDevice
{
    static volatile string current = "";

    /// <summary>As the system calls it; empty while there is none.</summary>
    public static string name
    {
        get => current;
        internal set => current = value;
    }
}
