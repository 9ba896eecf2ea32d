namespace Engine;

/// <summary>What a state of a controller plays: a clip, or a blend of several.</summary>
[ScriptApi]
public abstract class Motion : SettingsAsset
{
    private protected Motion() { }
}
