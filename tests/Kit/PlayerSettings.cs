using Engine;

namespace Tests;

/// <summary>
/// Writes a player's settings file and deletes it when disposed. This process and the clients that it starts read the file.
/// </summary>
public sealed class PlayerSettings : IDisposable
{
    public static readonly string File = Path.Combine(Application.persistentDataPath, "settings.json");

    public PlayerSettings(string json) => System.IO.File.WriteAllText(File, json);

    public void Dispose() => System.IO.File.Delete(File);
}
