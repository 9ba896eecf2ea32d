using Engine.Playables;

namespace Engine.Timelines;

/// <summary>The content of a timeline's clip. Each time the timeline starts, the asset creates a new playable.</summary>
[ScriptApi]
public abstract class PlayableAsset : SettingsAsset
{
    /// <summary>Gets the duration of the content in seconds.</summary>
    public virtual double duration => 5;

    [NoVAzaviz]
    public virtual ClipCaps clipCaps => ClipCaps.None;

    /// <param name="owner">The object of the timeline director.</param>
    [NoVAzaviz]
    public abstract Playable CreatePlayable(PlayableGraph graph, SceneObject owner);
}

/// <summary>The features that a type of clip supports.</summary>
[Flags]
public enum ClipCaps
{
    None = 0,

    /// <summary>The asset can repeat if the clip is longer than the asset.</summary>
    Looping = 1,

    /// <summary>The clip can start at any time of the asset.</summary>
    ClipIn = 4,
    SpeedMultiplier = 8,

    /// <summary>Overlapping clips blend into each other.</summary>
    Blending = 16,
}
