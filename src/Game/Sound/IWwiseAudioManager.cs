/*
 * Lets game code start the audio system, play and control sounds by event name, and post events by
 * numeric ID. Init comes first, Tick then runs in each frame, and UnInit ends the session. Methods
 * that start a sound return a playing ID, which the methods ending in OnPlayingID and
 * StopPlayingID accept later.
 */
using Engine;
using static AkCallbackManager;

namespace AK.Wwise;

/// <summary>The audio functions that the game uses. Events, groups and parameters are identified by name.</summary>
public interface IWwiseAudioManager
{
    bool Init(AkWwiseInitializationSettings? settings, WwiseBanksManifestAsset? manifest, SceneObject? template);
    void UnInit();
    bool IsWwiseRunning();
    bool LoadWwiseBanksManifest(WwiseBanksManifestAsset? manifest);
    void Tick();
    bool SetLocalization(string language);
    uint PlayUISound(string eventName, SceneObject? emitter);
    void UpdateAudioListenerLocation(Vector3 position, Quaternion rotation);
    uint PlayMusic(string eventName);
    void StopMusic();
    void PlayBGMPlayListFromBeginning();
    bool SetGameObjectVolume(SceneObject? gameObject, float volume);
    uint PlayVoice(string eventName, SceneObject? emitter, uint flags, EventCallback? callback, int seekTime);
    void StopVoice(string eventName, int transitionTime);
    bool SetRTPC(string name, float value, SceneObject? gameObject);
    bool SetSwitch(string group, string value, SceneObject? gameObject);
    bool SetState(string group, string state);
    /// <summary>
    /// Here seekTime comes before flags, but in PlayVoice it comes last. Non-negative literals fit
    /// both types, so swapped values still compile.
    /// </summary>
    uint PlaySound(string eventName, SceneObject? emitter, int seekTime, uint flags, EventCallback? callback);
    bool ExecuteActionOnPlayingID(AkActionOnEventType action, uint playingID, int transitionTime);
    bool SeekTimeOnPlayingID(uint playingID, int time);
    /// <summary>
    /// The argument type selects the unit: 1 seeks to one millisecond, while 1f seeks to the end.
    /// </summary>
    bool SeekTimeOnPlayingID(uint playingID, float part);
    void StopSound(string eventName, SceneObject? gameObject, int transitionTime);
    void StopPlayingID(uint playingID, int transitionTime);
    bool IsSoundEventPlaying(SceneObject? gameObject, string eventName);
    /// <summary>
    /// Negative results are markers, so check the sign before using the value as a duration.
    /// </summary>
    float GetEventLength(string eventName);
    uint PostEvent(uint eventID, SceneObject? gameObject);
    uint PostEvent(uint eventID, SceneObject? gameObject, uint flags, EventCallback? callback, object? cookie);
    AKRESULT ExecuteActionOnEvent(
        uint eventID,
        AkActionOnEventType action,
        SceneObject? gameObject,
        int duration,
        AkCurveInterpolation curve
    );
}
