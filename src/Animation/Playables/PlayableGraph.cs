using Engine.Events;

namespace Engine.Playables;

/// <summary>Which clock a <see cref="PlayableGraph"/> goes by.</summary>
[ScriptApi]
public enum PlayableClock
{
    /// <summary>Sounds run on while the game stands still, so this is <see cref="Unscaled"/>.</summary>
    Sound = 0,
    Game = 1,

    /// <summary>Goes on while the game stands still.</summary>
    Unscaled = 2,

    /// <summary>Only <see cref="PlayableGraph.Evaluate"/> moves it on.</summary>
    Manual = 3,
}

/// <summary>
/// Plays animations and whatever else behaviours do, put together from <see cref="Playable"/>s by code. It ends when it is destroyed, or
/// with the last figure that it moves.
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

    /// <summary>Moves the playables in place of the graph itself: a timeline says what their time is.</summary>
    internal Action<double>? Mover { get; init; }

    /// <summary>Its behaviours have their turn right now.</summary>
    internal bool IsAdvancing { get; private set; }

    /// <summary>Called when the behaviours have had their turn.</summary>
    internal Action? Shown { get; init; }

    public void Play()
    {
        if (!exists || isPlaying)
            return;
        isPlaying = true;
        Graphs.Add(this);
        hasStarted = true;
        TellStart();
        if (Mover is null)
            ForAll(static playable => playable.Behaviour?.OnBehaviourPlay(playable));
    }

    /// <summary>Everything stands still until <see cref="Play"/>; figures keep their poses.</summary>
    public void Stop()
    {
        if (!isPlaying)
            return;
        isPlaying = false;
        Graphs.Remove(this);
        if (Mover is null)
            ForAll(static playable => playable.Behaviour?.OnBehaviourPause(playable));
        ForAll(static playable => playable.Behaviour?.OnGraphStop(playable));
    }

    /// <summary>Moves on by these seconds, at once and also when it does not play.</summary>
    public void Evaluate(double seconds = 0)
    {
        Advance(seconds);
        foreach (PlayableOutput output in outputs.ToArray())
            (output as AnimationOutput)?.Show();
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
            output.End();
        foreach (Playable playable in playables.ToArray())
            playable.Destroy();
        outputs.Clear();
    }

    internal void Add(Playable playable) =>
        playables.Add(exists ? playable : throw new InvalidOperationException($"the graph \"{name}\" has been destroyed"));

    internal void Remove(Playable playable) => playables.Remove(playable);

    internal void Add(PlayableOutput output) =>
        outputs.Add(exists ? output : throw new InvalidOperationException($"the graph \"{name}\" has been destroyed"));

    internal void TellStart() => ForAll(static playable => playable.Behaviour?.OnGraphStart(playable));

    internal void Run()
    {
        if (Mover is null && outputs.Count > 0 && outputs.TrueForAll(static output => output.IsLost))
            Destroy();
        else if (clock != PlayableClock.Manual)
            Advance(clock == PlayableClock.Game ? Time.deltaTime : Animator.unscaledStep);
    }

    /// <summary>All but the poses, which the figures take up afterwards.</summary>
    internal void Advance(double seconds)
    {
        if (!double.IsFinite(seconds))
            seconds = 0;
        IsAdvancing = true;
        try
        {
            if (Mover is not null)
                Mover(seconds);
            else
                for (int i = 0; i < outputs.Count; i++)
                    SourceOf(i)?.Advance(seconds);
            for (int i = 0; i < outputs.Count; i++)
                SourceOf(i)?.Prepare();
            for (int i = 0; i < outputs.Count; i++)
                outputs[i].Process();
            Shown?.Invoke();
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

    void ForAll(Action<Playable> call)
    {
        foreach (Playable playable in playables.ToArray())
            if (playable.exists)
                Listeners.Call(call, playable);
    }

    /// <summary>What an output shows, unless one before it shows the same.</summary>
    Playable? SourceOf(int output)
    {
        var source = outputs[output].source;
        for (int i = 0; i < output; i++)
            if (outputs[i].source == source)
                return null;
        return source;
    }
}
