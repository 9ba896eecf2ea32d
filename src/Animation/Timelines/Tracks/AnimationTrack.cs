using Engine.Playables;

namespace Engine.Timelines;

/// <summary>
/// A track that plays animation clips on an object with an <see cref="Animator"/>. Between the clips, the animator's own
/// controller is visible.
/// </summary>
[ScriptApi]
public sealed class AnimationTrack : TimelineTrack
{
    public override Type boundType => typeof(Animator);

    internal override void Bind(PlayableGraph graph, Playable mixer, Object? target)
    {
        if (target is Animator animator)
            _ = new AnimationOutput(graph, animator) { source = mixer };
    }
}

/// <summary>The content of a clip that plays an animation.</summary>
[ScriptApi]
public sealed class AnimationPlayableAsset : PlayableAsset
{
    public AnimationClip? clip;

    public override double duration => clip.Exists() ? clip.length : base.duration;

    public override ClipCaps clipCaps => ClipCaps.Looping | ClipCaps.ClipIn | ClipCaps.SpeedMultiplier | ClipCaps.Blending;

    public override Playable CreatePlayable(PlayableGraph graph, SceneObject owner) =>
        clip.Exists() ? new ClipPlayable(graph, clip) : new Playable(graph);
}
