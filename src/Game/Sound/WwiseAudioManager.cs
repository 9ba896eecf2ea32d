using Engine;
using static AkCallbackManager;

namespace AK.Wwise;

/// <summary>
/// The interface between the game and the audio system. Scripts first call <see cref="Init"/> with three assets, whose paths are
/// in <see cref="WwiseHelper"/>. Before that and after <see cref="UnInit"/>, all methods do nothing.
/// </summary>
[ScriptApi]
public sealed class WwiseAudioManager : IWwiseAudioManager
{
    /// <summary>The event length that is returned if the audio system is not initialized.</summary>
    const float UnknownLength = -2f;

    WwiseProvider? wwiseProvider;

    public static WwiseAudioManager Instance => field ??= new();

    public static uint InValidPlayingID => WwiseProvider.InValidPlayingID;

    public WwiseProvider? WwiseProvider => wwiseProvider;

    public SceneObject? DefaultSoundEmitter => wwiseProvider?.SoundGameObject;
    public SceneObject? DefaultMusicEmitter => wwiseProvider?.MusicGameObject;
    public SceneObject? DefaultVoiceEmitter => wwiseProvider?.VoiceGameObject;

    /// <summary>
    /// Initializes the audio system. Returns false if this fails or if the method was already called. Call <see cref="UnInit"/>
    /// before another attempt.
    /// </summary>
    public bool Init(AkWwiseInitializationSettings? settings, WwiseBanksManifestAsset? manifest, SceneObject? template)
    {
        if (wwiseProvider is not null)
            return false;
        wwiseProvider = new();
        return wwiseProvider.Init(settings, manifest, template);
    }

    public void UnInit()
    {
        try
        {
            wwiseProvider?.UnInit();
        }
        finally
        {
            wwiseProvider = null;
        }
    }

    public bool IsWwiseRunning() => wwiseProvider?.IsInit ?? false;

    public bool LoadWwiseBanksManifest(WwiseBanksManifestAsset? manifest) =>
        wwiseProvider?.LoadWwiseBanksManifest(manifest) ?? false;

    /// <summary>Unloads sound banks that were not used for a while. Scripts must call this method in each frame.</summary>
    public void Tick()
    {
        if (wwiseProvider is { IsInit: true } provider)
            provider.Tick();
    }

    public bool SetLocalization(string language) => wwiseProvider?.SetLocalization(language) ?? false;

    public uint PlayUISound(string eventName, SceneObject? emitter) => wwiseProvider?.PlayUISound(eventName, emitter, 0) ?? 0;

    public void UpdateAudioListenerLocation(Vector3 position, Quaternion rotation) =>
        wwiseProvider?.UpdateAudioListenerLocation(position, rotation);

    public uint PlayMusic(string eventName) => wwiseProvider?.PlayMusic(eventName) ?? 0;

    /// <summary>
    /// Gets the last music event, or an empty string before the first one. Stopping the music is also an event.
    /// </summary>
    [NoVAzaviz]
    public string CurrentMusic => wwiseProvider?.CurrentMusic ?? "";

    public void StopMusic() => wwiseProvider?.StopMusic();

    public void PlayBGMPlayListFromBeginning() => wwiseProvider?.PlayBGMPlayListFromBeginning();

    public bool SetGameObjectVolume(SceneObject? gameObject, float volume) =>
        wwiseProvider?.SetGameObjectVolume(gameObject, volume) ?? false;

    public uint PlayVoice(string eventName, SceneObject? emitter, uint flags, EventCallback? callback, int seekTime) =>
        wwiseProvider?.PlayVoice(eventName, emitter, flags, callback, seekTime) ?? 0;

    public void StopVoice(string eventName, int transitionTime) => wwiseProvider?.StopVoice(eventName, transitionTime);

    public bool SetRTPC(string name, float value, SceneObject? gameObject) =>
        wwiseProvider?.SetRTPC(name, value, gameObject) ?? false;

    public bool SetSwitch(string group, string value, SceneObject? gameObject) =>
        wwiseProvider?.SetSwitch(group, value, gameObject) ?? false;

    public bool SetState(string group, string state) => wwiseProvider?.SetState(group, state) ?? false;

    public uint PlaySound(string eventName, SceneObject? emitter, int seekTime, uint flags, EventCallback? callback) =>
        wwiseProvider?.PlaySound(eventName, emitter, seekTime, flags, callback) ?? 0;

    public bool ExecuteActionOnPlayingID(AkActionOnEventType action, uint playingID, int transitionTime) =>
        wwiseProvider?.ExecuteActionOnPlayingID(action, playingID, transitionTime) ?? false;

    /// <summary>Moves a playing sound to another time.</summary>
    /// <param name="time">The time in milliseconds.</param>
    public bool SeekTimeOnPlayingID(uint playingID, int time) => wwiseProvider?.SeekTimeOnPlayingID(playingID, time) ?? false;

    /// <summary>Moves a playing sound to another position.</summary>
    /// <param name="part">The position as a fraction of the length, from 0 to 1.</param>
    public bool SeekTimeOnPlayingID(uint playingID, float part) => wwiseProvider?.SeekTimeOnPlayingID(playingID, part) ?? false;

    public void StopSound(string eventName, SceneObject? gameObject, int transitionTime) =>
        wwiseProvider?.StopSound(eventName, gameObject, transitionTime);

    public void StopPlayingID(uint playingID, int transitionTime) => wwiseProvider?.StopPlayingID(playingID, transitionTime);

    public bool IsSoundEventPlaying(SceneObject? gameObject, string eventName) =>
        wwiseProvider?.IsSoundEventPlaying(gameObject, eventName) ?? false;

    /// <summary>
    /// Returns the length of an event in seconds, -1 if it plays until it is stopped, 0 if it is unknown, or -2 before the audio
    /// system is initialized.
    /// </summary>
    public float GetEventLength(string eventName) => wwiseProvider?.GetEventLength(eventName) ?? UnknownLength;

    public uint PostEvent(uint eventID, SceneObject? gameObject) => wwiseProvider?.PostEvent(eventID, gameObject) ?? 0;

    public uint PostEvent(uint eventID, SceneObject? gameObject, uint flags, EventCallback? callback, object? cookie) =>
        wwiseProvider?.PostEvent(eventID, gameObject, flags, callback, cookie) ?? 0;

    public AKRESULT ExecuteActionOnEvent(
        uint eventID,
        AkActionOnEventType action,
        SceneObject? gameObject,
        int duration,
        AkCurveInterpolation curve
    ) => wwiseProvider?.ExecuteActionOnEvent(eventID, action, gameObject, duration, curve) ?? AKRESULT.AK_Fail;
}
