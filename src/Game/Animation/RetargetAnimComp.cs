using Engine;
using Engine.Playables;
using VoskEngine.Animations;
using VoskEngine.Playables;
using PlayableGraph = VoskEngine.Playables.PlayableGraph;

namespace VoskEngine;

/// <summary>
/// Moves a figure by two clips without a controller: one again and again, and another one whose movement is added to it. What is set here
/// counts after <see cref="SetBaseClip"/>, <see cref="SetAdditiveClip"/> or <see cref="SetPlaySpeed"/>; the weight does so by itself.
/// </summary>
public sealed class RetargetAnimComp : Component
{
    const int BaseLayer = 0;
    const int AdditiveLayer = 1;

    public AnimationClip? _baseClip;
    public AnimationClip? _additiveClip;

    /// <summary>How much is added, from 0 to 1.</summary>
    public float _additiveWeight = 1f;

    /// <summary>From 0 to 1.</summary>
    public double _playSpeed = 1;

    AnimationClip? _curBaseClip;
    AnimationClip? _curAdditiveClip;
    PlayableGraph? _graph;
    AnimationLayerMixerPlayable? _mixerPlayable;
    FlexibleClipPlayable? _baseClipPlayable;
    FlexibleClipPlayable? _additiveClipPlayable;

    /// <summary>The graph ends with the figure's animator.</summary>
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
