using Engine;

namespace AK.Wwise;

/// <summary>The one door to the game's sound. There is no sound engine yet, so nothing is heard.</summary>
[ScriptApi]
public sealed class WwiseAudioManager
{
    [NoVAzaviz]
    WwiseAudioManager() { }

    public static WwiseAudioManager Instance { get; } = new();

    /// <summary>Moves the ears of the player.</summary>
    public void UpdateAudioListenerLocation(Vector3 position, Quaternion rotation) { }

    public bool SetSwitch(string group, string value, SceneObject? gameObject) => false;

    /// <summary>Answers the number of what plays; 0 when nothing does.</summary>
    public uint PlaySound(string eventName, SceneObject? emitter, int seekTime, uint flags, Delegate? callback) => 0;

    public uint PlayUISound(string eventName, SceneObject? emitter) => 0;

    public void StopSound(string eventName, SceneObject? gameObject, int transitionTime) { }

    public bool IsSoundEventPlaying(SceneObject? gameObject, string eventName) => false;
}
