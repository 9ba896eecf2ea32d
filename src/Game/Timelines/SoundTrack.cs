using AK.Wwise;
using Engine;
using Engine.Playables;
using Engine.Timelines;

namespace VoskEngine;

/// <summary>
/// Plays sounds, music and voices, either at the position of the bound object or without a position if the track is not bound.
/// </summary>
public sealed class SoundTrack : TimelineTrack;

/// <summary>
/// A sound in a timeline. If the time of the timeline jumps, sounds and voices follow, but music does not. The sound stops if
/// the timeline leaves its clip early. After music, the previous music continues.
/// </summary>
public sealed class SoundPlayableAsset : PlayableAsset
{
    public string eventName = "";
    public WwiseProvider.AudioAPIType apiType;

    public override double duration =>
        WwiseAudioManager.Instance.GetEventLength(eventName) is > 0f and var length && float.IsFinite(length)
            ? length
            : base.duration;

    public override Playable CreatePlayable(PlayableGraph graph, SceneObject owner) =>
        new ScriptPlayable<SoundBehaviour>(graph, new() { EventName = eventName, ApiType = apiType });
}

sealed class SoundBehaviour : PlayableBehaviour
{
    /// <summary>The fade-out time in milliseconds of a sound that is stopped early.</summary>
    const int FadeOutTime = 200;

    /// <summary>
    /// The minimum change of the time in seconds that counts as a jump. Scripts may correct the time of a timeline slightly in
    /// each frame, which must not be audible or visible.
    /// </summary>
    public const double MinJump = 0.1;

    /// <summary>
    /// The active music clips of all timelines. The last one is playing, unless other code has started different music since
    /// then.
    /// </summary>
    static readonly List<SoundBehaviour> activeMusic = [];

    uint playingID;

    /// <summary>The clip time in seconds at which the sound must start or continue, or null if there is nothing to do.</summary>
    double? startTime;
    bool isPaused;

    public required string EventName { get; init; }
    public required WwiseProvider.AudioAPIType ApiType { get; init; }

    static WwiseAudioManager Manager => WwiseAudioManager.Instance;

    static bool IsTimelineMusicPlaying => activeMusic.Count > 0 && activeMusic[^1].EventName == Manager.CurrentMusic;

    public override void OnBehaviourPlay(Playable playable) => (startTime, isPaused) = (playable.time, false);

    public override void OnJump(Playable playable, double from)
    {
        if (ApiType != WwiseProvider.AudioAPIType.PlayMusic && Math.Abs(playable.time - from) > MinJump)
            startTime = playable.time;
    }

    public override void OnDelay(Playable playable)
    {
        if (ApiType != WwiseProvider.AudioAPIType.PlayMusic)
            startTime = playable.time;
    }

    public override void ProcessFrame(Playable playable, Engine.Object? target)
    {
        if (startTime is not { } time)
            return;
        int milliseconds = (int)(time * 1000);
        bool isPlaying = Manager.SeekTimeOnPlayingID(playingID, milliseconds);
        if (isPaused && !isPlaying)
            return;
        startTime = null;
        // A sound that is already over at this time must not start again.
        bool isOver = playingID != 0 && Manager.GetEventLength(EventName) is > 0f and var length && time >= length;
        if (isPlaying || isOver)
            return;
        var emitter = target as SceneObject ?? (target as Component)?.sceneObject;
        if (ApiType == WwiseProvider.AudioAPIType.PlayMusic)
        {
            if (!IsTimelineMusicPlaying)
                activeMusic.Clear();
            playingID = Manager.WwiseProvider?.PlayTemporaryMusic(EventName) ?? 0;
            if (Manager.CurrentMusic == EventName)
                activeMusic.Add(this);
        }
        else if (ApiType == WwiseProvider.AudioAPIType.PlayVoice)
            playingID = Manager.PlayVoice(EventName, emitter, 0, null, milliseconds);
        else
            playingID = Manager.PlaySound(EventName, emitter, milliseconds, 0, null);
    }

    public override void OnPausedChanged(Playable playable, bool isPaused)
    {
        this.isPaused = isPaused;
        if (playingID != 0)
            Manager.ExecuteActionOnPlayingID(
                isPaused ? AkActionOnEventType.AkActionOnEventType_Pause : AkActionOnEventType.AkActionOnEventType_Resume,
                playingID,
                0
            );
    }

    public override void OnBehaviourPause(Playable playable)
    {
        bool wasPlaying = IsTimelineMusicPlaying;
        bool restoresPrevious = activeMusic.Remove(this) && wasPlaying;
        string nextMusic = activeMusic.Count > 0 ? activeMusic[^1].EventName : Manager.WwiseProvider?.SelectedMusic ?? "";
        if (restoresPrevious && nextMusic == EventName)
        {
            // The same music continues, either for another clip or as the music that was playing before the timeline.
            SoundBehaviour? successor = activeMusic.Find(other => other.EventName == EventName && other.playingID == 0);
            successor?.playingID = playingID;
            if (isPaused)
                OnPausedChanged(playable, successor is { isPaused: true });
            playingID = 0;
            return;
        }
        // Stop sounds without an end, and sounds that should end with the clip. In fast motion, the clip ends before the sound.
        if (playingID != 0 && (isPaused || !playable.isOver || Manager.GetEventLength(EventName) - playable.duration < MinJump))
            Manager.StopPlayingID(playingID, FadeOutTime);
        playingID = 0;
        if (!restoresPrevious)
            return;
        if (nextMusic == "" || nextMusic == WwiseProvider.BGMEnterEventName)
            nextMusic = WwiseProvider.BGMNoneEventName;
        Manager.WwiseProvider?.PlayTemporaryMusic(nextMusic);
    }
}
