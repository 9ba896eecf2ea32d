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
/// A sound in a timeline. If the time of the timeline jumps, the sound follows. The sound stops if the timeline leaves its clip
/// early. After music, the previous music continues.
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
        new ScriptPlayable<SoundBehaviour>(graph, new() { Event = eventName, Kind = apiType });
}

sealed class SoundBehaviour : PlayableBehaviour
{
    /// <summary>The fade-out time in milliseconds of a sound that is stopped early.</summary>
    const int Fade = 200;

    /// <summary>
    /// The minimum change of the time in seconds that counts as a jump. Scripts may correct the time of a timeline slightly in
    /// each frame, which must not be audible or visible.
    /// </summary>
    public const double SmallestJump = 0.1;

    /// <summary>
    /// The active music clips of all timelines. The last one is playing, unless other code has started different music since
    /// then.
    /// </summary>
    static readonly List<SoundBehaviour> pieces = [];

    uint playing;

    /// <summary>The clip time in seconds at which the sound must start or continue, or null if there is nothing to do.</summary>
    double? due;
    bool isHeld;

    public required string Event { get; init; }
    public required WwiseProvider.AudioAPIType Kind { get; init; }

    static WwiseAudioManager Manager => WwiseAudioManager.Instance;

    static bool IsMusicHeard => pieces.Count > 0 && pieces[^1].Event == Manager.CurrentMusic;

    public override void OnBehaviourPlay(Playable playable) => (due, isHeld) = (playable.time, false);

    public override void OnJump(Playable playable, double from)
    {
        if (Kind != WwiseProvider.AudioAPIType.PlayMusic && Math.Abs(playable.time - from) > SmallestJump)
            due = playable.time;
    }

    public override void OnDelay(Playable playable)
    {
        if (Kind != WwiseProvider.AudioAPIType.PlayMusic)
            due = playable.time;
    }

    public override void ProcessFrame(Playable playable, Engine.Object? target)
    {
        if (due is not { } second)
            return;
        int from = (int)(second * 1000);
        bool goesOn = Manager.SeekTimeOnPlayingID(playing, from);
        if (isHeld && !goesOn)
            return;
        due = null;
        // A sound that is already over at this time must not start again.
        bool isOver = playing != 0 && Manager.GetEventLength(Event) is > 0f and var length && second >= length;
        if (goesOn || isOver)
            return;
        var emitter = target as SceneObject ?? (target as Component)?.sceneObject;
        if (Kind == WwiseProvider.AudioAPIType.PlayMusic)
        {
            if (!IsMusicHeard)
                pieces.Clear();
            playing = Manager.WwiseProvider?.PlayMusicForNow(Event) ?? 0;
            if (Manager.CurrentMusic == Event)
                pieces.Add(this);
        }
        else if (Kind == WwiseProvider.AudioAPIType.PlayVoice)
            playing = Manager.PlayVoice(Event, emitter, 0, null, from);
        else
            playing = Manager.PlaySound(Event, emitter, from, 0, null);
    }

    public override void OnHold(Playable playable, bool isHeld)
    {
        this.isHeld = isHeld;
        if (playing != 0)
            Manager.ExecuteActionOnPlayingID(
                isHeld ? AkActionOnEventType.AkActionOnEventType_Pause : AkActionOnEventType.AkActionOnEventType_Resume,
                playing,
                0
            );
    }

    public override void OnBehaviourPause(Playable playable)
    {
        bool wasHeard = IsMusicHeard;
        bool givesBack = pieces.Remove(this) && wasHeard;
        string next = pieces.Count > 0 ? pieces[^1].Event : Manager.WwiseProvider?.ChosenMusic ?? "";
        if (givesBack && next == Event)
        {
            // The same music continues, either for another clip or as the music that was playing before the timeline.
            SoundBehaviour? heir = pieces.Find(piece => piece.Event == Event && piece.playing == 0);
            heir?.playing = playing;
            if (isHeld)
                OnHold(playable, heir is { isHeld: true });
            playing = 0;
            return;
        }
        // Stop sounds without an end, and sounds that should end with the clip. In fast motion, the clip ends before the sound.
        if (playing != 0 && (isHeld || !playable.isOver || Manager.GetEventLength(Event) - playable.duration < SmallestJump))
            Manager.StopPlayingID(playing, Fade);
        playing = 0;
        if (!givesBack)
            return;
        if (next == "" || next == WwiseProvider.BGMEnterEventName)
            next = WwiseProvider.BGMNoneEventName;
        Manager.WwiseProvider?.PlayMusicForNow(next);
    }
}
