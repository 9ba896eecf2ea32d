using Engine;
using Engine.Sound;

/// <summary>Loads the banks that the game asks for. They are let go at the end of a frame's sounds.</summary>
public static class AkBankManager
{
    static readonly HashSet<string> unwanted = [];

    /// <summary>A bank that cannot be loaded is named in the log; its events cannot be posted then.</summary>
    /// <param name="decode">Sounds are always ready to be played; the two switches change nothing.</param>
    public static void LoadBank(string name, bool decode = false, bool saveDecoded = false)
    {
        unwanted.Remove(name);
        if (!SoundLibrary.Load(name) && !SoundLibrary.IsComing(name))
            Debug.LogError($"There is no sound bank \"{name}\", or it cannot be read.");
    }

    /// <summary>Whether a bank has yet to be downloaded, which goes on beside the game.</summary>
    public static bool IsComing(string name) => SoundLibrary.IsComing(name);

    public static void UnloadBank(string name) => unwanted.Add(name);

    internal static void DoUnloadBanks()
    {
        foreach (string name in unwanted)
            SoundLibrary.Unload(name);
        unwanted.Clear();
    }
}
