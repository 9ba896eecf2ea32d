using Engine.Events;

namespace Engine.Playables;

/// <summary>The clock of a <see cref="PlayableGraph"/>.</summary>
[ScriptApi]
public enum PlayableClock
{
    /// <summary>
    /// The clock of sounds. Sounds continue while the time scale is 0, so this is the same as <see cref="Unscaled"/>.
    /// </summary>
    Sound = 0,
    Game = 1,

    /// <summary>Unscaled time, which continues while the time scale is 0.</summary>
    Unscaled = 2,

    /// <summary>Time only advances when <see cref="PlayableGraph.Evaluate"/> is called.</summary>
    Manual = 3,
}

/// <summary>
/// Plays animations and behaviours that are connected as a graph of <see cref="Playable"/>s. The graph exists until
/// <see cref="Destroy"/> is called. A playing graph that only animates characters also ends when all of them have been
/// destroyed.
/// </summary>
[ScriptApi]
public sealed class PlayableGraph(string name)
{
    readonly List<Playable> playables = [];
    readonly List<PlayableOutput> outputs = [];
    bool hasStarted;

    public string name { get; } = name;
    public bool exists { get; private set; } = true;
    public bool isPlaying { get; private set; }
    public PlayableClock clock { get; set; } = PlayableClock.Game;

    /// <summary>
    /// Gets the callback that advances the playables instead of the graph. Timelines use it to set their times.
    /// </summary>
    internal Action<double>? AdvanceOverride { get; init; }

    /// <summary>Gets whether the graph is currently advancing its time and updating its behaviours.</summary>
    internal bool IsAdvancing { get; private set; }

    /// <summary>Gets a callback that runs after the behaviours have been updated.</summary>
    internal Action? OnUpdated { get; init; }

    public void Play()
    {
        if (!exists || isPlaying)
            return;
        isPlaying = true;
        GraphUpdater.Add(this);
        hasStarted = true;
        NotifyStart();
        if (AdvanceOverride is null)
            ForEach(static playable => playable.Behaviour?.OnBehaviourPlay(playable));
    }

    /// <summary>Pauses the graph until <see cref="Play"/> is called. Characters keep their poses.</summary>
    public void Stop()
    {
        if (!isPlaying)
            return;
        isPlaying = false;
        GraphUpdater.Remove(this);
        if (AdvanceOverride is null)
            ForEach(static playable => playable.Behaviour?.OnBehaviourPause(playable));
        ForEach(static playable => playable.Behaviour?.OnGraphStop(playable));
    }

    /// <summary>Immediately advances the graph by a number of seconds, even if it is not playing.</summary>
    public void Evaluate(double seconds = 0)
    {
        Advance(seconds);
        foreach (PlayableOutput output in outputs.ToArray())
            (output as AnimationOutput)?.RefreshPose();
        Finish();
    }

    public void Destroy()
    {
        if (!exists)
            return;
        if (hasStarted)
            Stop();
        exists = false;
        foreach (PlayableOutput output in outputs)
            output.OnGraphDestroyed();
        foreach (Playable playable in playables.ToArray())
            playable.Destroy();
        outputs.Clear();
    }

    internal void Add(Playable playable) =>
        playables.Add(exists ? playable : throw new InvalidOperationException($"The graph \"{name}\" has been destroyed."));

    internal void Remove(Playable playable) => playables.Remove(playable);

    internal void Add(PlayableOutput output) =>
        outputs.Add(exists ? output : throw new InvalidOperationException($"The graph \"{name}\" has been destroyed."));

    internal void NotifyStart() => ForEach(static playable => playable.Behaviour?.OnGraphStart(playable));

    internal void Run()
    {
        if (AdvanceOverride is null && outputs.Count > 0 && outputs.TrueForAll(static output => output.IsTargetDestroyed))
            Destroy();
        else if (clock != PlayableClock.Manual)
            Advance(clock == PlayableClock.Game ? Time.deltaTime : Animator.limitedUnscaledDeltaTime);
    }

    /// <summary>Advances the time and updates the behaviours. The animators set the poses later.</summary>
    internal void Advance(double seconds)
    {
        if (!double.IsFinite(seconds))
            seconds = 0;
        IsAdvancing = true;
        try
        {
            if (AdvanceOverride is not null)
                AdvanceOverride(seconds);
            else
                for (int i = 0; i < outputs.Count; i++)
                    GetUniqueSource(i)?.Advance(seconds);
            for (int i = 0; i < outputs.Count; i++)
                GetUniqueSource(i)?.Prepare();
            for (int i = 0; i < outputs.Count; i++)
                outputs[i].Process();
            OnUpdated?.Invoke();
        }
        finally
        {
            IsAdvancing = false;
        }
    }

    internal void Finish()
    {
        for (int i = 0; i < outputs.Count; i++)
            outputs[i].Finish();
    }

    void ForEach(Action<Playable> call)
    {
        foreach (Playable playable in playables.ToArray())
            if (playable.exists)
                Listeners.Call(call, playable);
    }

    /// <summary>Returns the source of an output, or null if a previous output has the same source.</summary>
    Playable? GetUniqueSource(int output)
    {
        var source = outputs[output].source;
        for (int i = 0; i < output; i++)
            if (outputs[i].source == source)
                return null;
        return source;
    }
}
