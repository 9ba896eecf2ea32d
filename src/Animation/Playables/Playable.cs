using Engine.Animation;
using Engine.Events;

namespace Engine.Playables;

/// <summary>
/// A part of a <see cref="PlayableGraph"/>. This one mixes what its inputs play, by their weights; others play something themselves. It
/// feeds one other at a time, and keeps its identity until it is destroyed: nothing else ever takes its place.
/// </summary>
[ScriptApi]
public class Playable
{
    readonly List<Input> inputs = [];
    Playable? user;
    bool isEnding;

    public Playable(PlayableGraph graph, int inputCount = 0)
    {
        Limits.PlayableInputs.Check(inputCount);
        this.graph = graph;
        for (int i = 0; i < inputCount; i++)
            inputs.Add(default);
        graph.Add(this);
    }

    /// <summary>It has been destroyed, alone or with its graph.</summary>
    public event Action<Playable>? Destroyed;

    public PlayableGraph graph { get; }
    public bool exists { get; private set; } = true;

    /// <summary>False also while it is being destroyed.</summary>
    public bool canBeDestroyed => exists && !isEnding;

    /// <summary>Seconds. What is set here is a jump: nothing on the way happens.</summary>
    public double time { get; set; }

    /// <summary>Seconds that it has in a timeline; without one it has no end.</summary>
    public double duration { get; internal set; } = double.PositiveInfinity;

    /// <summary>It has been played to its end, which it may still show.</summary>
    public bool isOver => time >= duration - 1e-6;

    /// <summary>How fast it runs, with all that feeds it.</summary>
    public double speed { get; set; } = 1;

    public int inputCount => inputs.Count;

    /// <summary>Its time has not come or is over: nothing in it runs.</summary>
    internal bool IsIdle { get; set; }

    internal virtual PlayableBehaviour? Behaviour => null;

    public int AddInput(Playable source, float weight = 0f)
    {
        CheckSource(source);
        inputs.Add(default);
        Connect(inputs.Count - 1, source, weight);
        return inputs.Count - 1;
    }

    /// <summary>Takes the source away from what it has fed so far.</summary>
    public void Connect(int port, Playable source, float weight = 0f)
    {
        CheckPort(port);
        CheckSource(source);
        Disconnect(port);
        source.Leave();
        source.user = this;
        inputs[port] = new(source, weight);
    }

    public void Disconnect(int port)
    {
        CheckPort(port);
        if (inputs[port].Source is { } source)
            source.user = null;
        inputs[port] = inputs[port] with { Source = null };
    }

    public Playable? GetInput(int port)
    {
        CheckPort(port);
        return inputs[port].Source;
    }

    public float GetInputWeight(int port)
    {
        CheckPort(port);
        return inputs[port].Weight;
    }

    public void SetInputWeight(int port, float weight)
    {
        CheckPort(port);
        inputs[port] = inputs[port] with { Weight = float.IsFinite(weight) ? Math.Max(weight, 0f) : 0f };
    }

    /// <summary>Its inputs stay, and feed nobody any more.</summary>
    public void Destroy()
    {
        if (!canBeDestroyed)
            return;
        isEnding = true;
        Listeners.Call(static playable => playable.Behaviour?.OnPlayableDestroy(playable), this);
        exists = false;
        Leave();
        for (int i = 0; i < inputs.Count; i++)
            Disconnect(i);
        inputs.Clear();
        graph.Remove(this);
        Destroyed?.Invoke(this);
    }

    /// <summary>Lets time pass here and in all that feeds it.</summary>
    internal void Advance(double seconds) => MoveOn(seconds * speed);

    internal void MoveOn(double seconds)
    {
        double from = time;
        time += seconds;
        OnMoved(from);
        foreach (Input input in inputs)
            input.Source?.Advance(seconds);
    }

    /// <summary>The behaviours have their turn, from here on downwards. They may connect other inputs.</summary>
    internal void Prepare()
    {
        if (IsIdle)
            return;
        if (Behaviour is not null)
            Listeners.Call(static playable => playable.Behaviour!.PrepareFrame(playable), this);
        for (int i = 0; i < inputs.Count; i++)
            inputs[i].Source?.Prepare();
    }

    /// <summary>
    /// Calls something for each behaviour that runs, from here on downwards. When what they work on has gone there is nothing to be done.
    /// </summary>
    internal void ForEach(Action<PlayableBehaviour, Playable, Object?> call, Object? target)
    {
        if (IsIdle || target is not null && !target.Exists())
            return;
        try
        {
            if (Behaviour is { } behaviour)
                call(behaviour, this, target);
        }
        catch (Exception e)
        {
            Debug.LogException(e, target);
        }
        for (int i = 0; i < inputs.Count; i++)
            inputs[i].Source?.ForEach(call, target);
    }

    /// <summary>Adds what it plays to a pose, by a share of 1.</summary>
    /// <param name="fromStart">The pose in which everything begins: movements are added to others from there.</param>
    internal virtual void AddTo(Pose pose, float share, bool fromStart)
    {
        float sum = 0f;
        foreach (Input input in inputs)
            if (input.Source is not null)
                sum += input.Weight;
        if (sum > 1f)
            share /= sum;
        foreach (Input input in inputs)
            if (input.Source is { IsIdle: false } source && input.Weight > 0f)
                source.AddTo(pose, share * input.Weight, fromStart);
    }

    /// <summary>Tells the figure what the clips have come by. With null nobody hears of it.</summary>
    internal virtual void Tell(Animator? animator)
    {
        // What does not show calls nothing. A timeline's clip that has just been left did show.
        for (int i = 0; i < inputs.Count; i++)
            if (inputs[i].Source is { } source)
                source.Tell(inputs[i].Weight > 0f || source.IsIdle ? animator : null);
    }

    private protected virtual void OnMoved(double from) { }

    void Leave()
    {
        if (user is not null)
            user.Disconnect(user.inputs.FindIndex(input => input.Source == this));
    }

    void CheckSource(Playable source)
    {
        if (!source.exists || source.graph != graph)
            throw new ArgumentException("only what exists in the same graph can be connected", nameof(source));
        for (Playable? at = this; at is not null; at = at.user)
            if (at == source)
                throw new ArgumentException("a playable cannot feed itself", nameof(source));
    }

    void CheckPort(int port)
    {
        if ((uint)port >= (uint)inputs.Count)
            throw new ArgumentOutOfRangeException(nameof(port), port, $"the playable has {inputs.Count} inputs");
    }

    readonly record struct Input(Playable? Source, float Weight);
}
