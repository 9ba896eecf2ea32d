using AK.Wwise;
using Engine;
using Engine.Playables;
using Engine.Timelines;

namespace VoskEngine;

/// <summary>Plays sounds, music and voices: where its object is, or everywhere when it is bound to nothing.</summary>
public sealed class SoundTrack : TimelineTrack;

/// <summary>A sound in a timeline. One that is left before its end is broken off; after music, that from before goes on.</summary>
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
    /// <summary>Milliseconds in which a sound that is broken off fades away.</summary>
    const int Fade = 200;

    /// <summary>The music of timelines. The last piece is heard, unless somebody else has chosen another one since.</summary>
    static readonly List<SoundBehaviour> pieces = [];

    uint playing;
    bool isDue;

    public required string Event { get; init; }
    public required WwiseProvider.AudioAPIType Kind { get; init; }

    static WwiseAudioManager Manager => WwiseAudioManager.Instance;

    static bool IsMusicHeard => pieces.Count > 0 && pieces[^1].Event == Manager.CurrentMusic;

    public override void OnBehaviourPlay(Playable playable) => isDue = true;

    public override void ProcessFrame(Playable playable, Engine.Object? target)
    {
        if (!isDue)
            return;
        isDue = false;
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
            playing = Manager.PlayVoice(Event, emitter, 0, null, 0);
        else
            playing = Manager.PlaySound(Event, emitter, 0, 0, null);
    }

    public override void OnHold(Playable playable, bool isHeld)
    {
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
            // The same music goes on, for another clip or for whoever chose it before.
            if (pieces.Find(piece => piece.Event == Event && piece.playing == 0) is { } heir)
                heir.playing = playing;
            playing = 0;
            return;
        }
        // What has no end of its own ends with the clip.
        if (playing != 0 && (!playable.isOver || Manager.GetEventLength(Event) < 0f))
            Manager.StopPlayingID(playing, Fade);
        playing = 0;
        if (!givesBack)
            return;
        if (next == "" || next == WwiseProvider.BGMEnterEventName)
            next = WwiseProvider.BGMNoneEventName;
        Manager.WwiseProvider?.PlayMusicForNow(next);
    }
}
