using Engine;

namespace Tests;

/// <summary>What a player has set while this lives, for this process and for clients that it starts.</summary>
public sealed class PlayerSettings : IDisposable
{
    public static readonly string File = Path.Combine(Application.persistentDataPath, "settings.json");

    public PlayerSettings(string json) => System.IO.File.WriteAllText(File, json);

    public void Dispose() => System.IO.File.Delete(File);
}
