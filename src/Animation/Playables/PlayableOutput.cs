using Engine.Animation;

namespace Engine.Playables;

/// <summary>Where what a graph plays comes out.</summary>
[ScriptApi]
public abstract class PlayableOutput
{
    private protected PlayableOutput(PlayableGraph graph)
    {
        this.graph = graph;
        graph.Add(this);
    }

    public PlayableGraph graph { get; }

    /// <summary>For whoever looks for it while debugging.</summary>
    public string name { get; init; } = "";

    /// <summary>What it shows; null for nothing.</summary>
    public Playable? source
    {
        get => field is { exists: true } ? field : null;
        set => field = value is null || value.graph == graph ? value : throw new ArgumentException("it belongs to another graph");
    }

    /// <summary>What it moves has gone.</summary>
    internal abstract bool IsLost { get; }

    internal virtual void Process() { }

    internal virtual void Finish() { }

    internal virtual void End() { }
}

/// <summary>
/// Moves a figure: what is played lies over what its own controller says. When the graph has ended, the figure is its controller's again.
/// </summary>
[ScriptApi]
public sealed class AnimationOutput : PlayableOutput
{
    readonly Animator target;
    bool wasActive;

    public AnimationOutput(PlayableGraph graph, Animator target)
        : base(target is null ? throw new ArgumentNullException(nameof(target)) : graph)
    {
        this.target = target;
        target.over += Lay;
    }

    public float weight { get; set; } = 1f;

    internal override bool IsLost => !target.Exists();

    /// <summary>Sets the pose at once.</summary>
    internal void Show() => target.ShowPose();

    internal override void Finish()
    {
        bool isActive = target.Exists() && target.isActiveAndEnabled;
        // In the frame in which it is switched off, it has still come by something.
        source?.Tell((isActive || wasActive) && weight > 0f ? target : null);
        wasActive = isActive;
    }

    internal override void End() => target.over -= Lay;

    void Lay(Pose pose)
    {
        if (source is not { } shown || !(weight > 0f))
            return;
        if (pose.IsEmpty && weight >= 1f)
        {
            shown.AddTo(pose, 1f, fromStart: false);
            return;
        }
        Pose over = pose.Over;
        over.Clear();
        shown.AddTo(over, 1f, fromStart: false);
        pose.Lay(over, Math.Min(weight, 1f));
    }
}

/// <summary>Lets the behaviours work on something.</summary>
public sealed class ScriptOutput(PlayableGraph graph, Object? target) : PlayableOutput(graph)
{
    internal override bool IsLost => false;

    internal override void Process() =>
        source?.ForEach(static (behaviour, playable, target) => behaviour.ProcessFrame(playable, target), target);

    internal override void Finish() =>
        source?.ForEach(static (behaviour, playable, target) => behaviour.FinishFrame(playable, target), target);
}
