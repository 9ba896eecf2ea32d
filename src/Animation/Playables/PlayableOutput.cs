using Engine.Animation;

namespace Engine.Playables;

/// <summary>The base class for outputs, which apply the result of a playable graph to a target.</summary>
[ScriptApi]
public abstract class PlayableOutput
{
    private protected PlayableOutput(PlayableGraph graph)
    {
        this.graph = graph;
        graph.Add(this);
    }

    public PlayableGraph graph { get; }

    /// <summary>Gets the name, which is only used for debugging.</summary>
    public string name { get; init; } = "";

    /// <summary>Gets or sets the playable whose result is applied, or null for none.</summary>
    public Playable? source
    {
        get => field is { exists: true } ? field : null;
        set =>
            field =
                value is null || value.graph == graph
                    ? value
                    : throw new ArgumentException("The playable belongs to another graph.");
    }

    internal abstract bool IsTargetDestroyed { get; }

    internal virtual void Process() { }

    internal virtual void Finish() { }

    internal virtual void OnGraphDestroyed() { }
}

/// <summary>
/// Animates a character. The result of the graph is applied on top of the pose from the character's own controller. When the
/// graph is destroyed, only the controller remains.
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
        target.poseModifier += ModifyPose;
    }

    public float weight { get; set; } = 1f;

    internal override bool IsTargetDestroyed => !target.Exists();

    internal void RefreshPose() => target.RefreshPose();

    internal override void Finish()
    {
        bool isActive = target.Exists() && target.isActiveAndEnabled;
        // In the frame in which the character is deactivated, it can still have pending events.
        source?.DispatchEvents((isActive || wasActive) && weight > 0f ? target : null);
        wasActive = isActive;
    }

    internal override void OnGraphDestroyed() => target.poseModifier -= ModifyPose;

    void ModifyPose(Pose pose)
    {
        if (source is not { } playable || !(weight > 0f))
            return;
        if (pose.IsEmpty && weight >= 1f)
        {
            playable.AddTo(pose, 1f, fromStart: false);
            return;
        }
        Pose graphPose = pose.TemporaryPose;
        graphPose.Clear();
        playable.AddTo(graphPose, 1f, fromStart: false);
        pose.Overlay(graphPose, Math.Min(weight, 1f));
    }
}

/// <summary>Calls the behaviours of a graph with a target object.</summary>
public sealed class ScriptOutput(PlayableGraph graph, Object? target) : PlayableOutput(graph)
{
    internal override bool IsTargetDestroyed => false;

    internal override void Process() =>
        source?.ForEach(static (behaviour, playable, target) => behaviour.ProcessFrame(playable, target), target);

    internal override void Finish() =>
        source?.ForEach(static (behaviour, playable, target) => behaviour.FinishFrame(playable, target), target);
}
