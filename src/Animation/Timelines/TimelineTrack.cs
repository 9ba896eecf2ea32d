using Engine.Playables;

namespace Engine.Timelines;

/// <summary>
/// The base class of tracks. A track contains clips of one type. Most tracks are bound to an object by the director, which
/// identifies them by their names. To add a new type of track, create a subclass, an asset for its clips and a behaviour that
/// defines their effect.
/// </summary>
[ScriptApi]
public abstract class TimelineTrack : SettingsAsset
{
    public TimelineClip[] clips = [];

    /// <summary>Whether the track is ignored during playback.</summary>
    public bool muted;

    /// <summary>Creates the playable that mixes the clips, which become its inputs.</summary>
    /// <param name="go">The object of the timeline director.</param>
    [NoVAzaviz]
    public virtual Playable CreateTrackMixer(PlayableGraph graph, SceneObject go, int inputCount) => new(graph, inputCount);

    /// <summary>
    /// Gets the type of the object that the track needs. If the type is null, the track accepts any object and also works
    /// without one.
    /// </summary>
    [NoVAzaviz]
    public virtual Type? boundType => null;

    /// <summary>Connects the track to the object to which it is bound.</summary>
    internal virtual void Bind(PlayableGraph graph, Playable mixer, Object? target) =>
        new ScriptOutput(graph, target) { source = mixer };
}
