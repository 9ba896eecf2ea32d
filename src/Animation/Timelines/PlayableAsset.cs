using Engine.Playables;

namespace Engine.Timelines;

/// <summary>What a clip of a timeline plays. Each time that the timeline begins, it makes a new playable.</summary>
[ScriptApi]
public abstract class PlayableAsset : SettingsAsset
{
    /// <summary>Seconds.</summary>
    public virtual double duration => 5;

    [NoVAzaviz]
    public virtual ClipCaps clipCaps => ClipCaps.None;

    /// <param name="owner">The object of the director.</param>
    [NoVAzaviz]
    public abstract Playable CreatePlayable(PlayableGraph graph, SceneObject owner);
}

/// <summary>What authors can do with clips of a kind.</summary>
[Flags]
public enum ClipCaps
{
    None = 0,

    /// <summary>The asset begins anew when the clip is longer.</summary>
    Looping = 1,

    /// <summary>The clip can begin in the middle of the asset.</summary>
    ClipIn = 4,
    SpeedMultiplier = 8,

    /// <summary>Clips blend into each other where they overlap.</summary>
    Blending = 16,
}
