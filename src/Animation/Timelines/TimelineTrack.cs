using Engine.Playables;

namespace Engine.Timelines;

/// <summary>
/// Clips of one kind. Most tracks work on something that the director binds to them, by their names. A new kind of track is a subclass,
/// with an asset for its clips and a behaviour for what these do.
/// </summary>
[ScriptApi]
public abstract class TimelineTrack : SettingsAsset
{
    public TimelineClip[] clips = [];

    /// <summary>It is there for its authors only.</summary>
    public bool muted;

    /// <summary>Makes what mixes the clips; they become its inputs.</summary>
    /// <param name="go">The object of the director.</param>
    [NoVAzaviz]
    public virtual Playable CreateTrackMixer(PlayableGraph graph, SceneObject go, int inputCount) => new(graph, inputCount);

    /// <summary>What the track cannot do without; null when it works on nothing.</summary>
    [NoVAzaviz]
    public virtual Type? boundType => null;

    /// <summary>Lets the track work on what is bound to it.</summary>
    internal virtual void Bind(PlayableGraph graph, Playable mixer, Object? bound) =>
        new ScriptOutput(graph, bound) { source = mixer };
}
