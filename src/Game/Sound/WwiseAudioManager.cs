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
}
