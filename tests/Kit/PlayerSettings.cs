using Engine;

namespace Tests;

/// <summary>
/// Writes a player's settings file and deletes it when disposed. This process and the clients that it starts read the file.
/// </summary>
public sealed class PlayerSettings : IDisposable
{
    public static readonly string FilePath = Path.Combine(Application.persistentDataPath, "settings.json");

    public PlayerSettings(string json) => System.IO.File.WriteAllText(FilePath, json);

    public void Dispose() => System.IO.File.Delete(FilePath);
}
