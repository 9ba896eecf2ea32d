using Engine.CameraRig;
using Engine.Playables;

namespace Engine.Timelines;

/// <summary>
/// Plays a timeline. Its first picture is that of its first moment, however long the frame was in which it was begun. When it ends, its
/// last picture stays for that frame; then all that it has worked on is as it was before. The same happens when it is stopped or its object
/// is deactivated in the middle.
/// </summary>
[ScriptApi]
public sealed class TimelineDirector : Component, ILiveCameraPlayer, ICopyHook
{
    public TimelineAsset? asset;

    /// <summary>Begins each time that its object is activated.</summary>
    public bool playOnActivation = true;

    /// <summary>Begins anew at its end.</summary>
    public bool isLooping;

    [Stored("bindings")]
    List<TimelineBinding> bindings = [];

    RunningTimeline? running;
    double start;

    /// <summary>Where the other timeline is that this one is a part of.</summary>
    double followed;

    /// <summary>Goes on while the game stands still, if so wished.</summary>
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

    /// <summary>Where it is, in seconds, or where it will begin. What a jump passes over does not happen.</summary>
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

    /// <summary>It has begun and not ended yet; it may be paused.</summary>
    public bool isRunning => running is not null;
    public bool isPaused => running is { Graph.isPlaying: false };

    /// <summary>What plays it as a part of another timeline, or has done so last.</summary>
    internal object? Leader { get; set; }

    internal bool IsAdvancing => running is { Graph.IsAdvancing: true };

    /// <summary>Begins, or goes on where it was paused.</summary>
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

    /// <summary>Everything stands still, sounds and films included.</summary>
    public void Pause() => running?.Hold(true);

    /// <summary>Ends it and gives back what it has worked on. The next time it begins at its beginning.</summary>
    public void Stop()
    {
        start = 0;
        var ended = running;
        running = null;
        ended?.End();
        // A section that has been left may have asked to be repeated.
        start = 0;
    }

    /// <summary>A timeline has come to its end, unless another one has taken its place.</summary>
    internal void End(RunningTimeline timeline)
    {
        if (running == timeline)
            Stop();
    }

    /// <summary>Shows the present time at once, also while it is paused.</summary>
    public void Evaluate() => running?.Graph.Evaluate();

    /// <inheritdoc/>
    public void PlayFromStart(bool unscaled)
    {
        clock = unscaled ? PlayableClock.Unscaled : PlayableClock.Game;
        Stop();
        Play();
    }

    /// <summary>What a track works on; null for nothing.</summary>
    public Object? GetBinding(string track) =>
        bindings.Find(binding => binding.track == track)?.target is { } bound && bound.Exists() ? bound : null;

    /// <summary>The same, as a certain type: an object and its components stand for each other.</summary>
    [NoVAzaviz]
    public Object? GetBinding(string track, Type type)
    {
        var bound = GetBinding(track);
        if (bound is null || type.IsInstanceOfType(bound))
            return bound;
        var owner = bound as SceneObject ?? (bound as Component)?.sceneObject;
        return type == typeof(SceneObject) ? owner : owner?.GetComponent(type);
    }

    /// <summary>What a track was to work on has been destroyed.</summary>
    internal bool HasLost(string track) =>
        bindings.Find(binding => binding.track == track)?.target is { } bound && !bound.Exists();

    /// <summary>Counts from the next beginning on.</summary>
    public void SetBinding(string track, Object? target)
    {
        bindings.RemoveAll(binding => binding.track == track);
        bindings.Add(new() { track = track, target = target });
    }

    /// <summary>Plays on to this time as a part of another timeline.</summary>
    /// <param name="jump">Where that has gone before, without playing what lies between.</param>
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

    /// <summary>What a track is about, by the name of the track.</summary>
    [Stored]
    sealed class TimelineBinding
    {
        public string track = "";
        public Object? target;
    }
}
