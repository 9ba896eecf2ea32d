using Engine;

/// <summary>How the sound engine begins.</summary>
[ScriptApi]
public sealed class AkWwiseInitializationSettings : SettingsAsset
{
    /// <summary>The language of voices, until the game sets another: the name of a folder of banks.</summary>
    public string initialLanguage = "";

    /// <summary>Those that the sound engine begins with.</summary>
    public static AkWwiseInitializationSettings ActivePlatformSettings { get; set; } = new();
}
