using Engine;
using Engine.Sound;

/// <summary>Loads and unloads sound banks. Unloading takes effect at the end of the frame.</summary>
public static class AkBankManager
{
    static readonly HashSet<string> banksToUnload = [];

    /// <summary>
    /// Loads a bank, or starts its download if necessary. The caller must load the bank again after the download. Logs an error
    /// if the bank does not exist or is damaged.
    /// </summary>
    /// <param name="decode">Not used, like <paramref name="saveDecoded"/>: sounds are always ready to be played.</param>
    public static void LoadBank(string name, bool decode = false, bool saveDecoded = false)
    {
        banksToUnload.Remove(name);
        if (!SoundLibrary.Load(name) && !SoundLibrary.IsDownloading(name))
            Debug.LogError($"Cannot load the sound bank \"{name}\": it does not exist or is damaged.");
    }

    /// <summary>Returns whether a bank is still being downloaded in the background.</summary>
    public static bool IsDownloading(string name) => SoundLibrary.IsDownloading(name);

    /// <summary>Unloads a bank at the end of the frame. Sounds that are playing continue.</summary>
    public static void UnloadBank(string name) => banksToUnload.Add(name);

    internal static void UnloadPendingBanks()
    {
        foreach (string name in banksToUnload)
            SoundLibrary.Unload(name);
        banksToUnload.Clear();
    }
}
