using Engine;
using Engine.Playables;
using ScriptHost;

namespace VoskEngine.Playables;

/// <summary>Lays what its inputs play over each other.</summary>
[ScriptApi]
[method: NoVAzaviz]
public sealed class AnimationLayerMixerPlayable(LayerMixerPlayable handle) : Playable(handle)
{
    public static AnimationLayerMixerPlayable Create(PlayableGraph graph, int inputCount)
    {
        if (HotFix.Replaces(612, out AnimationLayerMixerPlayable result, graph, inputCount))
            return result;
        return new(new(graph.GetHandle(), inputCount));
    }

    /// <summary>The layer moves only a part of the figure.</summary>
    public void SetLayerMaskFromAvatarMask(uint layerIndex, BoneMask? mask)
    {
        if (HotFix.Replaces(613, this, layerIndex, mask))
            return;
        handle.SetLayerMask((int)layerIndex, mask);
    }

    /// <summary>The layer adds its movement to what is below it.</summary>
    public void SetLayerAdditive(uint layerIndex, bool value)
    {
        if (HotFix.Replaces(614, this, layerIndex, value))
            return;
        handle.SetLayerAdditive((int)layerIndex, value);
    }
}
