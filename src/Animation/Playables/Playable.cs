using Engine.Animation;
using Engine.Events;

namespace Engine.Playables;

/// <summary>
/// A node of a <see cref="PlayableGraph"/>. This class mixes its inputs by their weights; subclasses play clips or controllers,
/// for example. Each playable is the input of at most one other playable.
/// </summary>
[ScriptApi]
public class Playable
{
    readonly List<Input> inputs = [];
    Playable? user;
    bool isBeingDestroyed;

    public Playable(PlayableGraph graph, int inputCount = 0)
    {
        Limits.PlayableInputs.Check(inputCount);
        this.graph = graph;
        for (int i = 0; i < inputCount; i++)
            inputs.Add(default);
        graph.Add(this);
    }

    /// <summary>Raised when the playable has been destroyed, alone or with its graph.</summary>
    public event Action<Playable>? Destroyed;

    public PlayableGraph graph { get; }
    public bool exists { get; private set; } = true;

    /// <summary>Gets whether the playable exists and is not being destroyed.</summary>
    public bool canBeDestroyed => exists && !isBeingDestroyed;

    /// <summary>Gets or sets the time in seconds. Setting the time is a jump: events in between are skipped.</summary>
    public double time { get; set; }

    /// <summary>Gets the duration in seconds in a timeline. Outside of a timeline, the duration is infinite.</summary>
    public double duration { get; internal set; } = double.PositiveInfinity;

    /// <summary>Gets whether the playable has reached its end. It may still be visible.</summary>
    public bool isOver => time >= duration - 1e-6;

    /// <summary>Gets or sets the speed factor of the playable and its inputs.</summary>
    public double speed { get; set; } = 1;

    public int inputCount => inputs.Count;

    /// <summary>
    /// Gets or sets whether the playable belongs to a timeline clip that is not playing at the current time. Idle playables do
    /// not affect the result.
    /// </summary>
    internal bool IsIdle { get; set; }

    internal virtual PlayableBehaviour? Behaviour => null;

    public int AddInput(Playable source, float weight = 0f)
    {
        CheckSource(source);
        inputs.Add(default);
        Connect(inputs.Count - 1, source, weight);
        return inputs.Count - 1;
    }

    /// <summary>
    /// Connects a source to an input. If the source is already the input of a playable, it is disconnected there.
    /// </summary>
    public void Connect(int port, Playable source, float weight = 0f)
    {
        CheckPort(port);
        CheckSource(source);
        Disconnect(port);
        source.DisconnectFromUser();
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

    /// <summary>Destroys the playable. Its inputs remain, but are disconnected.</summary>
    public void Destroy()
    {
        if (!canBeDestroyed)
            return;
        isBeingDestroyed = true;
        Listeners.Call(static playable => playable.Behaviour?.OnPlayableDestroy(playable), this);
        exists = false;
        DisconnectFromUser();
        for (int i = 0; i < inputs.Count; i++)
            Disconnect(i);
        inputs.Clear();
        graph.Remove(this);
        Destroyed?.Invoke(this);
    }

    /// <summary>Advances the time of the playable and its inputs, taking the speed into account.</summary>
    internal void Advance(double seconds) => AdvanceTime(seconds * speed);

    internal void AdvanceTime(double seconds)
    {
        double from = time;
        time += seconds;
        OnTimeChanged(from);
        foreach (Input input in inputs)
            input.Source?.Advance(seconds);
    }

    /// <summary>
    /// Calls <see cref="PlayableBehaviour.PrepareFrame"/> for all active behaviours, starting with this playable. The
    /// behaviours may connect other inputs.
    /// </summary>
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
    /// Calls a method for each active behaviour, starting with this playable. Does nothing if the target has been destroyed.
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

    /// <summary>
    /// Adds the result to a pose, multiplied by a weight. The weights of all results that are added to the same pose must not
    /// exceed 1 in total.
    /// </summary>
    /// <param name="fromStart">Whether to use the start of all clips. This is the reference pose for additive animations.</param>
    internal virtual void AddTo(Pose pose, float poseWeight, bool fromStart)
    {
        float sum = 0f;
        foreach (Input input in inputs)
            if (input.Source is not null)
                sum += input.Weight;
        if (sum > 1f)
            poseWeight /= sum;
        foreach (Input input in inputs)
            if (input.Source is { IsIdle: false } source && input.Weight > 0f)
                source.AddTo(pose, poseWeight * input.Weight, fromStart);
    }

    /// <summary>Dispatches the pending events to the animator. If the animator is null, the events are discarded.</summary>
    internal virtual void DispatchEvents(Animator? animator)
    {
        // Inputs that are not visible raise no events. An idle input is a timeline clip that has just ended, so it was visible.
        for (int i = 0; i < inputs.Count; i++)
            if (inputs[i].Source is { } source)
                source.DispatchEvents(inputs[i].Weight > 0f || source.IsIdle ? animator : null);
    }

    private protected virtual void OnTimeChanged(double from) { }

    void DisconnectFromUser()
    {
        if (user is not null)
            user.Disconnect(user.inputs.FindIndex(input => input.Source == this));
    }

    void CheckSource(Playable source)
    {
        if (!source.exists || source.graph != graph)
            throw new ArgumentException("The playable must exist and belong to the same graph.", nameof(source));
        for (Playable? current = this; current is not null; current = current.user)
            if (current == source)
                throw new ArgumentException("A playable cannot be its own input.", nameof(source));
    }

    void CheckPort(int port)
    {
        if ((uint)port >= (uint)inputs.Count)
            throw new ArgumentOutOfRangeException(nameof(port), port, $"The playable has {inputs.Count} inputs.");
    }

    readonly record struct Input(Playable? Source, float Weight);
}
