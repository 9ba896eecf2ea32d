using Engine.CameraRig;
using Engine.Playables;

namespace Engine.Timelines;

/// <summary>
/// Plays a timeline. The first visible frame shows the start of the timeline, regardless of the duration of that frame. At the
/// end, the last frame of the timeline is visible for one frame; then the changed objects are restored, except for the
/// positions of cameras. They are also restored when the timeline is stopped or the director is disabled.
/// </summary>
[ScriptApi]
public sealed class TimelineDirector : Component, ILiveCameraPlayer, ICopyHook
{
    public TimelineAsset? asset;

    /// <summary>Whether the timeline starts each time the director is enabled or its object is activated.</summary>
    public bool playOnActivation = true;

    public bool isLooping;

    [Stored("bindings")]
    List<TimelineBinding> bindings = [];

    TimelinePlayback? playback;
    double startTime;

    /// <summary>The time to which another timeline has last advanced this timeline, in seconds.</summary>
    double parentTime;

    /// <summary>Gets or sets the clock. With unscaled time, the timeline continues while the time scale is 0.</summary>
    [Stored]
    public PlayableClock clock
    {
        get;
        set
        {
            field = value;
            if (playback is not null)
                playback.Graph.clock = value;
        }
    } = PlayableClock.Game;

    /// <summary>
    /// Gets or sets the current time in seconds, or the start time if the timeline is not running. Setting the time skips
    /// everything in between.
    /// </summary>
    public double time
    {
        get => playback?.Time ?? startTime;
        set
        {
            if (playback is not null)
                playback.Jump(value);
            else
                startTime = Math.Max(value, 0);
        }
    }

    public double duration => asset.Exists() ? asset.duration : 0;

    /// <summary>Gets whether the timeline has started and not ended yet. It may be paused.</summary>
    public bool isRunning => playback is not null;
    public bool isPaused => playback is { Graph.isPlaying: false };

    /// <summary>Gets or sets the clip of another timeline that controls this timeline, or that last controlled it.</summary>
    internal object? ControllingClip { get; set; }

    internal bool IsAdvancing => playback is { Graph.IsAdvancing: true };

    /// <summary>
    /// Starts the timeline, or continues it after a pause. Has no effect while the director is inactive or has no asset.
    /// </summary>
    public void Play()
    {
        if (playback is not null)
        {
            playback.SetPaused(false);
            return;
        }
        if (!asset.Exists() || !isActiveAndEnabled)
            return;
        playback = new(this, asset, startTime);
        playback.Graph.clock = clock;
        playback.Graph.Play();
    }

    /// <summary>Pauses the timeline, including its sounds and videos.</summary>
    public void Pause() => playback?.SetPaused(true);

    /// <summary>
    /// Stops the timeline and restores the changed objects. The next call of <see cref="Play"/> starts from the beginning.
    /// </summary>
    public void Stop()
    {
        startTime = 0;
        var endedPlayback = playback;
        playback = null;
        endedPlayback?.End();
        // A clip may have set the time in its callback.
        startTime = 0;
    }

    /// <summary>Stops a timeline that has reached its end, unless the director has started a new playback since.</summary>
    internal void StopEnded(TimelinePlayback timeline)
    {
        if (playback == timeline)
            Stop();
    }

    /// <summary>Immediately updates all objects to the current time, even if the timeline is paused.</summary>
    public void Evaluate() => playback?.Graph.Evaluate();

    /// <inheritdoc/>
    public void PlayFromStart(bool useUnscaledTime)
    {
        clock = useUnscaledTime ? PlayableClock.Unscaled : PlayableClock.Game;
        Stop();
        Play();
    }

    /// <summary>Returns the object to which a track is bound, or null if there is none.</summary>
    public Object? GetBinding(string track) =>
        bindings.Find(binding => binding.track == track)?.target is { } target && target.Exists() ? target : null;

    /// <summary>
    /// Returns the object to which a track is bound, converted to the given type. Scene objects and their components can be
    /// converted to each other. Returns null if there is none.
    /// </summary>
    [NoVAzaviz]
    public Object? GetBinding(string track, Type type)
    {
        var target = GetBinding(track);
        if (target is null || type.IsInstanceOfType(target))
            return target;
        var owner = target as SceneObject ?? (target as Component)?.sceneObject;
        return type == typeof(SceneObject) ? owner : owner?.GetComponent(type);
    }

    /// <summary>Returns whether the object to which the track is bound has been destroyed.</summary>
    internal bool IsTargetDestroyed(string track) =>
        bindings.Find(binding => binding.track == track)?.target is { } target && !target.Exists();

    /// <summary>Binds a track to an object. The change takes effect at the next start of the timeline.</summary>
    public void SetBinding(string track, Object? target)
    {
        bindings.RemoveAll(binding => binding.track == track);
        bindings.Add(new() { track = track, target = target });
    }

    /// <summary>Plays the timeline up to a time as part of another timeline.</summary>
    /// <param name="jumpTime">The time to jump to before playing, or null to continue from the current time.</param>
    internal void SynchronizeTo(double targetTime, double? jumpTime)
    {
        if (playback is null && (isLooping || (jumpTime ?? targetTime) < duration))
            Play();
        if (playback is { Graph.clock: not PlayableClock.Manual })
            jumpTime ??= targetTime;
        if (playback is not null && jumpTime is { } from)
        {
            if (!isLooping && from > duration)
            {
                Stop();
                return;
            }
            playback.Graph.clock = PlayableClock.Manual;
            playback.Jump(isLooping ? from % duration : from);
            playback.Graph.Advance(0);
            parentTime = from;
        }
        playback?.Graph.Advance(targetTime - parentTime);
        parentTime = targetTime;
    }

    public override void OnEnable()
    {
        if (playOnActivation)
            Play();
    }

    public override void OnDisable() => Stop();

    void ICopyHook.OnCopied(Component original, CopyMap copies) => ActivationMixer.RestoreCopies(original.sceneObject, copies);

    /// <summary>The object to which a track is bound. The track is identified by its name.</summary>
    [Stored]
    sealed class TimelineBinding
    {
        public string track = "";
        public Object? target;
    }
}
