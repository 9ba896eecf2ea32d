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

    /// <summary>The playback speed from 0 to 1.</summary>
    public double _playSpeed = 1;

    AnimationClip? _curBaseClip;
    AnimationClip? _curAdditiveClip;
    PlayableGraph? _graph;
    AnimationLayerMixerPlayable? _mixerPlayable;
    FlexibleClipPlayable? _baseClipPlayable;
    FlexibleClipPlayable? _additiveClipPlayable;

    /// <summary>Gets whether the playable graph still exists. It is destroyed together with the character's animator.</summary>
    bool IsShown => _graph?.GetHandle().exists == true;

    public override void OnCreate()
    {
        _graph = PlayableGraph.Create("MixPlayableGraph");
        _graph.Play();
        Animator target = GetOrAddComponent<Animator>();
        _mixerPlayable = AnimationLayerMixerPlayable.Create(_graph, 2);
        _mixerPlayable.SetLayerAdditive(AdditiveLayer, true);
        AnimationPlayableOutput.Create(_graph, "AnimationOutput", target).SetSourcePlayable(_mixerPlayable);
        SetBaseClip();
        SetAdditiveClip();
    }

    public void SetBaseClip() => Apply(_baseClip, ref _curBaseClip, ref _baseClipPlayable, BaseLayer, 1f);

    public void SetAdditiveClip() =>
        Apply(_additiveClip, ref _curAdditiveClip, ref _additiveClipPlayable, AdditiveLayer, _additiveWeight);

    public void SetPlaySpeed()
    {
        foreach (
            FlexibleClipPlayable? playable in (ReadOnlySpan<FlexibleClipPlayable?>)[_baseClipPlayable, _additiveClipPlayable]
        )
            (playable?.GetHandle() as ScriptPlayable<FlexibleClipPlayableBehaviour>)?.behaviour.SetPlaySpeed(_playSpeed);
    }

    public override void Update()
    {
        if (IsShown)
            _mixerPlayable!.SetInputWeight(AdditiveLayer, _additiveWeight);
    }

    public override void OnDestroy() => _graph?.Destroy();

    void Apply(AnimationClip? clip, ref AnimationClip? current, ref FlexibleClipPlayable? playable, int layer, float weight)
    {
        if (clip == current || !IsShown)
            return;
        if (playable is not null)
            playable.SetClip(clip, 0, 1, 1, needLoop: true);
        else
        {
            playable = FlexibleClipPlayable.Create(_graph!, clip, 0, 1, 1, needLoop: true);
            _mixerPlayable!.ConnectInput(layer, playable, 0, weight);
        }
        current = clip;
    }
}
