namespace Engine;

/// <summary>The motion of a controller's state: a clip or a blend of several motions.</summary>
[ScriptApi]
public abstract class Motion : SettingsAsset
{
    private protected Motion() { }
}
