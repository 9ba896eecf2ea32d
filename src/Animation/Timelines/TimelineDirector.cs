using Engine.CameraRig;
using Engine.Playables;

namespace Engine.Timelines;

/// <summary>
/// Plays a timeline. The first visible frame shows the start of the timeline, regardless of the duration of that frame. At the
/// end, the last frame of the timeline is visible for one frame; then all changed objects are restored. They are also restored
/// when the timeline is stopped or the director's object is deactivated.
/// </summary>
[ScriptApi]
public sealed class TimelineDirector : Component, ILiveCameraPlayer, ICopyHook
{
    public TimelineAsset? asset;

    /// <summary>Whether the timeline starts each time the object is activated.</summary>
    public bool playOnActivation = true;

    /// <summary>Whether the timeline repeats.</summary>
    public bool isLooping;

    [Stored("bindings")]
    List<TimelineBinding> bindings = [];

    RunningTimeline? running;
    double start;

    /// <summary>The last time of the parent timeline, if this timeline is part of another one.</summary>
    double followed;

    /// <summary>Gets or sets the clock. With unscaled time, the timeline continues while the game is paused.</summary>
    [Stored]
    public PlayableClock clock
    {
        get;
        set
        {
            field = value;
            if (running is not null)
                running.Graph.clock = value;
        }
    } = PlayableClock.Game;

    /// <summary>
    /// Gets or sets the current time in seconds, or the start time if the timeline is not running. Setting the time skips
    /// everything in between.
    /// </summary>
    public double time
    {
        get => running?.Time ?? start;
        set
        {
            if (running is not null)
                running.Jump(value);
            else
                start = Math.Max(value, 0);
        }
    }

    public double duration => asset.Exists() ? asset.duration : 0;

    /// <summary>Gets whether the timeline has started and not ended yet. It may be paused.</summary>
    public bool isRunning => running is not null;
    public bool isPaused => running is { Graph.isPlaying: false };

    /// <summary>Gets or sets the clip of another timeline that plays this one, or has last done so.</summary>
    internal object? Leader { get; set; }

    internal bool IsAdvancing => running is { Graph.IsAdvancing: true };

    /// <summary>Starts the timeline, or continues it after a pause.</summary>
    public void Play()
    {
        if (running is not null)
        {
            running.Hold(false);
            return;
        }
        if (!asset.Exists() || !isActiveAndEnabled)
            return;
        running = new(this, asset, start);
        running.Graph.clock = clock;
        running.Graph.Play();
    }

    /// <summary>Pauses the timeline, including its sounds and videos.</summary>
    public void Pause() => running?.Hold(true);

    /// <summary>
    /// Stops the timeline and restores the changed objects. The next call of <see cref="Play"/> starts from the beginning.
    /// </summary>
    public void Stop()
    {
        start = 0;
        var ended = running;
        running = null;
        ended?.End();
        // A clip may have set the time in its callback.
        start = 0;
    }

    /// <summary>Stops a timeline that has reached its end, unless another one has been started since.</summary>
    internal void End(RunningTimeline timeline)
    {
        if (running == timeline)
            Stop();
    }

    /// <summary>Immediately updates all objects to the current time, even if the timeline is paused.</summary>
    public void Evaluate() => running?.Graph.Evaluate();

    /// <inheritdoc/>
    public void PlayFromStart(bool unscaled)
    {
        clock = unscaled ? PlayableClock.Unscaled : PlayableClock.Game;
        Stop();
        Play();
    }

    /// <summary>Returns the object to which a track is bound, or null if there is none.</summary>
    public Object? GetBinding(string track) =>
        bindings.Find(binding => binding.track == track)?.target is { } bound && bound.Exists() ? bound : null;

    /// <summary>
    /// Returns the object to which a track is bound, converted to the given type. Scene objects and their components can be
    /// converted to each other. Returns null if there is none.
    /// </summary>
    [NoVAzaviz]
    public Object? GetBinding(string track, Type type)
    {
        var bound = GetBinding(track);
        if (bound is null || type.IsInstanceOfType(bound))
            return bound;
        var owner = bound as SceneObject ?? (bound as Component)?.sceneObject;
        return type == typeof(SceneObject) ? owner : owner?.GetComponent(type);
    }

    /// <summary>Returns whether the object to which the track is bound has been destroyed.</summary>
    internal bool HasLost(string track) =>
        bindings.Find(binding => binding.track == track)?.target is { } bound && !bound.Exists();

    /// <summary>Binds a track to an object. The change takes effect at the next start of the timeline.</summary>
    public void SetBinding(string track, Object? target)
    {
        bindings.RemoveAll(binding => binding.track == track);
        bindings.Add(new() { track = track, target = target });
    }

    /// <summary>Plays the timeline up to a time as part of another timeline.</summary>
    /// <param name="jump">The time to jump to first, without playing what is in between, or null.</param>
    internal void Follow(double to, double? jump)
    {
        if (running is null && (isLooping || (jump ?? to) < duration))
            Play();
        if (running is { Graph.clock: not PlayableClock.Manual })
            jump ??= to;
        if (running is not null && jump is { } from)
        {
            if (!isLooping && from > duration)
            {
                Stop();
                return;
            }
            running.Graph.clock = PlayableClock.Manual;
            running.Jump(isLooping ? from % duration : from);
            running.Graph.Advance(0);
            followed = from;
        }
        running?.Graph.Advance(to - followed);
        followed = to;
    }

    public override void OnEnable()
    {
        if (playOnActivation)
            Play();
    }

    public override void OnDisable() => Stop();

    void ICopyHook.CopiedFrom(Component original, CopiedObjects copies) => ActivationMixer.PutBack(original.sceneObject, copies);

    /// <summary>The object to which a track is bound. The track is identified by its name.</summary>
    [Stored]
    sealed class TimelineBinding
    {
        public string track = "";
        public Object? target;
    }
}
