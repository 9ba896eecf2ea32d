namespace Engine.Playables;

/// <summary>
/// What a <see cref="ScriptPlayable{T}"/> does. In a timeline one belongs to each clip, and <see cref="OnBehaviourPlay"/> and
/// <see cref="OnBehaviourPause"/> are where that begins and ends; a pause may come without a beginning.
/// </summary>
[ScriptApi]
public abstract class PlayableBehaviour
{
    [NoVAzaviz]
    public virtual void OnGraphStart(Playable playable) { }

    [NoVAzaviz]
    public virtual void OnGraphStop(Playable playable) { }

    [NoVAzaviz]
    public virtual void OnBehaviourPlay(Playable playable) { }

    [NoVAzaviz]
    public virtual void OnBehaviourPause(Playable playable) { }

    /// <summary>What has begun goes on from another time, which the playable has already.</summary>
    /// <param name="from">The time that it had come to.</param>
    [NoVAzaviz]
    public virtual void OnJump(Playable playable, double from) { }

    /// <summary>The frame was so long that only a part of it counts here: what goes by the clock is ahead of the playable.</summary>
    [NoVAzaviz]
    public virtual void OnDelay(Playable playable) { }

    /// <summary>What has begun stands still for a while, or goes on where it stood.</summary>
    [NoVAzaviz]
    public virtual void OnHold(Playable playable, bool isHeld) { }

    /// <summary>Before each evaluation. It may connect other inputs.</summary>
    [NoVAzaviz]
    public virtual void PrepareFrame(Playable playable) { }

    /// <summary>In each evaluation, before the figures get their poses.</summary>
    /// <param name="target">What the track is bound to.</param>
    [NoVAzaviz]
    public virtual void ProcessFrame(Playable playable, Object? target) { }

    /// <summary>After the figures have got their poses.</summary>
    [NoVAzaviz]
    public virtual void FinishFrame(Playable playable, Object? target) { }

    /// <summary>Everything is still connected.</summary>
    [NoVAzaviz]
    public virtual void OnPlayableDestroy(Playable playable) { }

    /// <summary>Another one with the same values.</summary>
    internal PlayableBehaviour Copy() => (PlayableBehaviour)MemberwiseClone();
}

/// <summary>A playable that does what a behaviour says. What feeds it is mixed, as in any other.</summary>
public sealed class ScriptPlayable<T>(PlayableGraph graph, T behaviour, int inputCount = 0) : Playable(graph, inputCount)
    where T : PlayableBehaviour
{
    public T behaviour { get; } = behaviour;

    internal override PlayableBehaviour Behaviour => behaviour;

    /// <summary>One with a copy of a behaviour.</summary>
    public static ScriptPlayable<T> FromTemplate(PlayableGraph graph, T template) => new(graph, (T)template.Copy());
}
