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
    const float Unknown = -2f;

    WwiseProvider? m_wwiseProvider;

    public static WwiseAudioManager Instance => field ??= new();

    public static uint InValidPlayingID => WwiseProvider.InValidPlayingID;

    public WwiseProvider? WwiseProvider => m_wwiseProvider;

    public SceneObject? DefaultSoundEmitter => m_wwiseProvider?.SoundGameObject;
    public SceneObject? DefaultMusicEmitter => m_wwiseProvider?.MusicGameObject;
    public SceneObject? DefaultVoiceEmitter => m_wwiseProvider?.VoiceGameObject;

    /// <summary>Initializes the audio system. Returns false if it is already initialized or if this fails.</summary>
    public bool Init(AkWwiseInitializationSettings? settings, WwiseBanksManifestAsset? manifest, SceneObject? template)
    {
        if (m_wwiseProvider is not null)
            return false;
        m_wwiseProvider = new();
        return m_wwiseProvider.Init(settings, manifest, template);
    }

    public void UnInit()
    {
        try
        {
            m_wwiseProvider?.UnInit();
        }
        finally
        {
            m_wwiseProvider = null;
        }
    }

    public bool IsWwiseRunning() => m_wwiseProvider?.IsInit ?? false;

    public bool LoadWwiseBanksManifest(WwiseBanksManifestAsset? manifest) =>
        m_wwiseProvider?.LoadWwiseBanksManifest(manifest) ?? false;

    /// <summary>Unloads sound banks that were not used for a while. Scripts must call this method in each frame.</summary>
    public void Tick()
    {
        if (m_wwiseProvider is { IsInit: true } provider)
            provider.Tick();
    }

    public bool SetLocalization(string language) => m_wwiseProvider?.SetLocalization(language) ?? false;

    public uint PlayUISound(string eventName, SceneObject? emitter) => m_wwiseProvider?.PlayUISound(eventName, emitter, 0) ?? 0;

    public void UpdateAudioListenerLocation(Vector3 position, Quaternion rotation) =>
        m_wwiseProvider?.UpdateAudioListenerLocation(position, rotation);

    public uint PlayMusic(string eventName) => m_wwiseProvider?.PlayMusic(eventName) ?? 0;

    /// <summary>Gets the event that started the current music, or an empty string.</summary>
    [NoVAzaviz]
    public string CurrentMusic => m_wwiseProvider?.CurrentMusic ?? "";

    public void StopMusic() => m_wwiseProvider?.StopMusic();

    public void PlayBGMPlayListFromBeginning() => m_wwiseProvider?.PlayBGMPlayListFromBeginning();

    public bool SetGameObjectVolume(SceneObject? gameObject, float volume) =>
        m_wwiseProvider?.SetGameObjectVolume(gameObject, volume) ?? false;

    public uint PlayVoice(string eventName, SceneObject? emitter, uint flags, EventCallback? callback, int seekTime) =>
        m_wwiseProvider?.PlayVoice(eventName, emitter, flags, callback, seekTime) ?? 0;

    public void StopVoice(string eventName, int transitionTime) => m_wwiseProvider?.StopVoice(eventName, transitionTime);

    public bool SetRTPC(string name, float value, SceneObject? gameObject) =>
        m_wwiseProvider?.SetRTPC(name, value, gameObject) ?? false;

    public bool SetSwitch(string group, string value, SceneObject? gameObject) =>
        m_wwiseProvider?.SetSwitch(group, value, gameObject) ?? false;

    public bool SetState(string group, string state) => m_wwiseProvider?.SetState(group, state) ?? false;

    public uint PlaySound(string eventName, SceneObject? emitter, int seekTime, uint flags, EventCallback? callback) =>
        m_wwiseProvider?.PlaySound(eventName, emitter, seekTime, flags, callback) ?? 0;

    public bool ExecuteActionOnPlayingID(AkActionOnEventType action, uint playingID, int transitionTime) =>
        m_wwiseProvider?.ExecuteActionOnPlayingID(action, playingID, transitionTime) ?? false;

    /// <summary>Moves a playing sound to another time.</summary>
    /// <param name="time">The time in milliseconds.</param>
    public bool SeekTimeOnPlayingID(uint playingID, int time) => m_wwiseProvider?.SeekTimeOnPlayingID(playingID, time) ?? false;

    /// <summary>Moves a playing sound to another position.</summary>
    /// <param name="part">The position as a fraction of the length, from 0 to 1.</param>
    public bool SeekTimeOnPlayingID(uint playingID, float part) => m_wwiseProvider?.SeekTimeOnPlayingID(playingID, part) ?? false;

    public void StopSound(string eventName, SceneObject? gameObject, int transitionTime) =>
        m_wwiseProvider?.StopSound(eventName, gameObject, transitionTime);

    public void StopPlayingID(uint playingID, int transitionTime) => m_wwiseProvider?.StopPlayingID(playingID, transitionTime);

    public bool IsSoundEventPlaying(SceneObject? gameObject, string eventName) =>
        m_wwiseProvider?.IsSoundEventPlaying(gameObject, eventName) ?? false;

    /// <summary>Returns the length of an event in seconds, or -1 if it plays until it is stopped.</summary>
    public float GetEventLength(string eventName) => m_wwiseProvider?.GetEventLength(eventName) ?? Unknown;

    public uint PostEvent(uint eventID, SceneObject? gameObject) => m_wwiseProvider?.PostEvent(eventID, gameObject) ?? 0;

    public uint PostEvent(uint eventID, SceneObject? gameObject, uint flags, EventCallback? callback, object? cookie) =>
        m_wwiseProvider?.PostEvent(eventID, gameObject, flags, callback, cookie) ?? 0;

    public AKRESULT ExecuteActionOnEvent(
        uint eventID,
        AkActionOnEventType action,
        SceneObject? gameObject,
        int duration,
        AkCurveInterpolation curve
    ) => m_wwiseProvider?.ExecuteActionOnEvent(eventID, action, gameObject, duration, curve) ?? AKRESULT.AK_Fail;
}
