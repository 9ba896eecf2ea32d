using Engine;
using Engine.Playables;
using VoskEngine.Animations;
using VoskEngine.Playables;
using PlayableGraph = VoskEngine.Playables.PlayableGraph;

namespace VoskEngine;

/// <summary>
/// Animates a character with two clips and without a controller: a looping base clip and a clip that is added to it. Changes to
/// the fields only take effect after a call to <see cref="SetBaseClip"/>, <see cref="SetAdditiveClip"/> or
/// <see cref="SetPlaySpeed"/>, except for the weight, which is applied in each frame.
/// </summary>
public sealed class RetargetAnimComp : Component
{
    const int BaseLayer = 0;
    const int AdditiveLayer = 1;

    public AnimationClip? _baseClip;
    public AnimationClip? _additiveClip;

    /// <summary>The weight of the additive clip from 0 to 1.</summary>
    public float _additiveWeight = 1f;

    /// <summary>The playback speed; 1 is normal speed.</summary>
    public double _playSpeed = 1;

    AnimationClip? curBaseClip;
    AnimationClip? curAdditiveClip;
    PlayableGraph? graph;
    AnimationLayerMixerPlayable? mixerPlayable;
    FlexibleClipPlayable? baseClipPlayable;
    FlexibleClipPlayable? additiveClipPlayable;

    /// <summary>Gets whether the playable graph still exists. It is destroyed together with the character's animator.</summary>
    bool HasGraph => graph?.GetHandle().exists == true;

    public override void OnCreate()
    {
        graph = PlayableGraph.Create("MixPlayableGraph");
        graph.Play();
        Animator target = GetOrAddComponent<Animator>();
        mixerPlayable = AnimationLayerMixerPlayable.Create(graph, 2);
        mixerPlayable.SetLayerAdditive(AdditiveLayer, true);
        AnimationPlayableOutput.Create(graph, "AnimationOutput", target).SetSourcePlayable(mixerPlayable);
        SetBaseClip();
        SetAdditiveClip();
    }

    public void SetBaseClip() => ApplyClip(_baseClip, ref curBaseClip, ref baseClipPlayable, BaseLayer, 1f);

    public void SetAdditiveClip() =>
        ApplyClip(_additiveClip, ref curAdditiveClip, ref additiveClipPlayable, AdditiveLayer, _additiveWeight);

    public void SetPlaySpeed()
    {
        foreach (FlexibleClipPlayable? playable in (ReadOnlySpan<FlexibleClipPlayable?>)[baseClipPlayable, additiveClipPlayable])
            (playable?.GetHandle() as ScriptPlayable<FlexibleClipPlayableBehaviour>)?.behaviour.SetPlaySpeed(_playSpeed);
    }

    public override void Update()
    {
        if (HasGraph)
            mixerPlayable!.SetInputWeight(AdditiveLayer, _additiveWeight);
    }

    public override void OnDestroy() => graph?.Destroy();

    void ApplyClip(AnimationClip? clip, ref AnimationClip? current, ref FlexibleClipPlayable? playable, int layer, float weight)
    {
        if (clip == current || !HasGraph)
            return;
        if (playable is not null)
            playable.SetClip(clip, 0, 1, 1, needLoop: true);
        else
        {
            playable = FlexibleClipPlayable.Create(graph!, clip, 0, 1, 1, needLoop: true);
            mixerPlayable!.ConnectInput(layer, playable, 0, weight);
        }
        current = clip;
    }
}
