using Engine.Playables;

namespace Engine.Timelines;

/// <summary>Moves a figure, or anything else with an <see cref="Animator"/>. Between its clips the animator's own controller has it.</summary>
[ScriptApi]
public sealed class AnimationTrack : TimelineTrack
{
    public override Type boundType => typeof(Animator);

    internal override void Bind(PlayableGraph graph, Playable mixer, Object? bound)
    {
        if (bound is Animator animator)
            _ = new AnimationOutput(graph, animator) { source = mixer };
    }
}

/// <summary>An animation clip in a timeline.</summary>
[ScriptApi]
public sealed class AnimationPlayableAsset : PlayableAsset
{
    public AnimationClip? clip;

    public override double duration => clip.Exists() ? clip.length : base.duration;

    public override ClipCaps clipCaps => ClipCaps.Looping | ClipCaps.ClipIn | ClipCaps.SpeedMultiplier | ClipCaps.Blending;

    public override Playable CreatePlayable(PlayableGraph graph, SceneObject owner) =>
        clip.Exists() ? new ClipPlayable(graph, clip) : new Playable(graph);
}
