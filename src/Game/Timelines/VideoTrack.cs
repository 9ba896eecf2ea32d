using Engine;
using Engine.Playables;
using Engine.Timelines;
using Engine.Video;
using ScriptHost;

namespace VoskEngine;

/// <summary>Starts a video player.</summary>
[ScriptApi]
public sealed class VideoTrack : TimelineTrack
{
    public override Type boundType => typeof(VideoPlayer);

    public override Playable CreateTrackMixer(PlayableGraph graph, SceneObject go, int inputCount)
    {
        if (HotFix.Replaces(317, out Playable result, this, graph, go, inputCount))
            return result;
        var player = go.GetComponent<TimelineDirector>()?.GetBinding(name, typeof(VideoPlayer)) as VideoPlayer;
        foreach (TimelineClip clip in clips)
            if (clip.asset is VideoPlayableAsset video)
                video.trackBinding = player;
        return base.CreateTrackMixer(graph, go, inputCount);
    }
}

[ScriptApi]
public sealed class VideoPlayableAsset : PlayableAsset
{
    /// <summary>Set by the track.</summary>
    public VideoPlayer? trackBinding;

    /// <summary>Kept for stored timelines.</summary>
    public double m_duration;

    /// <summary>Says how long it takes. The player has a clip of its own.</summary>
    public VideoClip? videoClip;

    public override double duration => videoClip.Exists() ? videoClip.length : base.duration;

    public override ClipCaps clipCaps => ClipCaps.Looping | ClipCaps.ClipIn | ClipCaps.SpeedMultiplier | ClipCaps.Blending;

    public override Playable CreatePlayable(PlayableGraph graph, SceneObject owner)
    {
        if (HotFix.Replaces(315, out Playable result, this, graph, owner))
            return result;
        return new ScriptPlayable<VideoPlayableBehaviour>(graph, new() { trackBinding = trackBinding });
    }
}

/// <summary>
/// Lets the player play. It stands still with the timeline, goes along when that jumps, and ends with one that is broken off.
/// </summary>
[ScriptApi]
public sealed class VideoPlayableBehaviour : PlayableBehaviour
{
    public VideoPlayer? trackBinding;

    /// <summary>It has played until it was held.</summary>
    bool goesOn;
    bool isHeld;

    public override void OnBehaviourPlay(Playable playable)
    {
        if (HotFix.Replaces(316, this, playable))
            return;
        isHeld = false;
        if (!trackBinding.Exists())
            return;
        // A player may have been prepared for a moment of its own.
        if (playable.time > 0)
            trackBinding.time = playable.time;
        trackBinding.Play();
    }

    public override void OnJump(Playable playable, double from)
    {
        if (!trackBinding.Exists() || Math.Abs(playable.time - from) <= SoundBehaviour.SmallestJump)
            return;
        trackBinding.time = playable.time;
        if (isHeld)
            goesOn = true;
        else
            trackBinding.Play();
    }

    public override void OnHold(Playable playable, bool isHeld)
    {
        this.isHeld = isHeld;
        if (!trackBinding.Exists())
            return;
        if (isHeld)
        {
            goesOn = trackBinding.isPlaying;
            trackBinding.Pause();
        }
        else if (goesOn)
            trackBinding.Play();
    }

    public override void OnBehaviourPause(Playable playable)
    {
        if (trackBinding.Exists() && !playable.isOver)
            trackBinding.Stop();
    }
}
