using Engine;
using Engine.Playables;
using Engine.Timelines;
using Engine.Video;
using ScriptHost;

namespace VoskEngine;

/// <summary>A timeline track whose clips start and stop the bound video player.</summary>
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
    /// <summary>The video player that is bound to the track. The track sets this field.</summary>
    public VideoPlayer? trackBinding;

    /// <summary>Not used. Stored timelines contain this field.</summary>
    public double m_duration;

    /// <summary>Determines the duration of the timeline clip. The player uses its own video clip.</summary>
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
/// Controls a video player. The player pauses with the timeline, follows jumps, and stops if the timeline leaves the clip early.
/// </summary>
[ScriptApi]
public sealed class VideoPlayableBehaviour : PlayableBehaviour
{
    public VideoPlayer? trackBinding;

    /// <summary>Whether the player was playing when the timeline was paused.</summary>
    bool wasPlaying;
    bool isPaused;

    public override void OnBehaviourPlay(Playable playable)
    {
        if (HotFix.Replaces(316, this, playable))
            return;
        isPaused = false;
        if (!trackBinding.Exists())
            return;
        // Keep the time of the player at the start of the clip, because a start time may have been set.
        if (playable.time > 0)
            trackBinding.time = playable.time;
        trackBinding.Play();
    }

    public override void OnJump(Playable playable, double from)
    {
        if (!trackBinding.Exists() || Math.Abs(playable.time - from) <= SoundBehaviour.MinJump)
            return;
        trackBinding.time = playable.time;
        if (isPaused)
            wasPlaying = true;
        else
            trackBinding.Play();
    }

    public override void OnPausedChanged(Playable playable, bool isPaused)
    {
        this.isPaused = isPaused;
        if (!trackBinding.Exists())
            return;
        if (isPaused)
        {
            wasPlaying = trackBinding.isPlaying;
            trackBinding.Pause();
        }
        else if (wasPlaying)
            trackBinding.Play();
    }

    public override void OnBehaviourPause(Playable playable)
    {
        if (trackBinding.Exists() && !playable.isOver)
            trackBinding.Stop();
    }
}
