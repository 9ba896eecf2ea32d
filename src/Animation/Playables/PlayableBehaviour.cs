namespace Engine.Playables;

/// <summary>
/// The base class for the behavior of a <see cref="ScriptPlayable{T}"/>. In a timeline, each clip has its own instance.
/// <see cref="OnBehaviourPlay"/> and <see cref="OnBehaviourPause"/> are then called at the start and end of the clip.
/// OnBehaviourPause may be called without a preceding OnBehaviourPlay.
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

    /// <summary>
    /// Called when a timeline jumps to another time within the clip that is playing. The playable already has the new time.
    /// </summary>
    /// <param name="from">The previous time in seconds.</param>
    [NoVAzaviz]
    public virtual void OnJump(Playable playable, double from) { }

    /// <summary>
    /// Called in a timeline after a very long frame, in which the playable advances by less than the real time. Sounds, which
    /// run in real time, are then ahead of the playable.
    /// </summary>
    [NoVAzaviz]
    public virtual void OnDelay(Playable playable) { }

    /// <summary>
    /// Called when a timeline is paused or continues while the clip is playing. A timeline that uses game time is also paused
    /// by a time scale of 0.
    /// </summary>
    [NoVAzaviz]
    public virtual void OnPausedChanged(Playable playable, bool isPaused) { }

    /// <summary>Called before each evaluation. The method may connect other inputs.</summary>
    [NoVAzaviz]
    public virtual void PrepareFrame(Playable playable) { }

    /// <summary>Called in each evaluation, before the poses of the characters are set.</summary>
    /// <param name="target">
    /// The target of the <see cref="ScriptOutput"/>. In a timeline, this is the object to which the track is bound.
    /// </param>
    [NoVAzaviz]
    public virtual void ProcessFrame(Playable playable, Object? target) { }

    /// <summary>Called in each evaluation, after the poses of the characters have been set.</summary>
    [NoVAzaviz]
    public virtual void FinishFrame(Playable playable, Object? target) { }

    /// <summary>Called before the playable is destroyed, while it is still connected.</summary>
    [NoVAzaviz]
    public virtual void OnPlayableDestroy(Playable playable) { }

    /// <summary>Returns a copy with the same values.</summary>
    internal PlayableBehaviour Copy() => (PlayableBehaviour)MemberwiseClone();
}

/// <summary>A playable that calls the methods of a behaviour. Its inputs are mixed, as in any other playable.</summary>
public sealed class ScriptPlayable<T>(PlayableGraph graph, T behaviour, int inputCount = 0) : Playable(graph, inputCount)
    where T : PlayableBehaviour
{
    public T behaviour { get; } = behaviour;

    internal override PlayableBehaviour Behaviour => behaviour;

    /// <summary>Creates a playable with a copy of a behaviour.</summary>
    public static ScriptPlayable<T> FromTemplate(PlayableGraph graph, T template) => new(graph, (T)template.Copy());
}
