using Engine;

/// <summary>The initial settings of the sound engine.</summary>
[ScriptApi]
public sealed class AkWwiseInitializationSettings : SettingsAsset
{
    /// <summary>The initial language of voices, which is the name of a directory of banks.</summary>
    public string initialLanguage = "";

    /// <summary>Gets or sets the settings that the sound engine uses when it starts.</summary>
    public static AkWwiseInitializationSettings ActivePlatformSettings { get; set; } = new();
}
