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

    /// <summary>The music that timelines play at the moment.</summary>
    static readonly List<SoundBehaviour> pieces = [];

    uint playing;
    bool isDue;
    string musicBefore = "";

    public required string Event { get; init; }
    public required WwiseProvider.AudioAPIType Kind { get; init; }

    static WwiseAudioManager Manager => WwiseAudioManager.Instance;

    public override void OnBehaviourPlay(Playable playable) => isDue = true;

    public override void ProcessFrame(Playable playable, Engine.Object? target)
    {
        if (!isDue)
            return;
        isDue = false;
        var emitter = target as SceneObject ?? (target as Component)?.sceneObject;
        if (Kind == WwiseProvider.AudioAPIType.PlayMusic)
        {
            SoundBehaviour? same = Manager.CurrentMusic == Event ? pieces.Find(piece => piece.Event == Event) : null;
            musicBefore = same?.musicBefore ?? Manager.CurrentMusic;
            playing = Manager.PlayMusic(Event);
            if (playing != 0 || same is not null)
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
        bool isMusic = pieces.Remove(this);
        // Another clip may have the same music, which goes on then.
        SoundBehaviour? heir = isMusic ? pieces.Find(piece => piece.Event == Event) : null;
        if (heir is { playing: 0 })
            (heir.playing, playing) = (playing, 0);
        // What has no end of its own ends with the clip.
        if (playing != 0 && (!playable.isOver || Manager.GetEventLength(Event) < 0f))
            Manager.StopPlayingID(playing, Fade);
        playing = 0;
        if (!isMusic || heir is not null)
            return;
        // Somebody else may have chosen another piece meanwhile. Those of timelines give back what was before both.
        if (Manager.CurrentMusic != Event)
        {
            foreach (SoundBehaviour piece in pieces)
                if (piece.musicBefore == Event)
                    piece.musicBefore = musicBefore;
            return;
        }
        if (musicBefore == "" || musicBefore == WwiseProvider.BGMEnterEventName)
            Manager.StopMusic();
        else
            Manager.PlayMusic(musicBefore);
    }
}
