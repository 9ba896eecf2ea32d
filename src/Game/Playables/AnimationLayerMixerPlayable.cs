using Engine;
using Engine.Playables;
using ScriptHost;

namespace VoskEngine.Playables;

/// <summary>Combines the animations of its inputs as layers.</summary>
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

    /// <summary>Restricts a layer to the bones of a mask.</summary>
    public void SetLayerMaskFromAvatarMask(uint layerIndex, BoneMask? mask)
    {
        if (HotFix.Replaces(613, this, layerIndex, mask))
            return;
        handle.SetLayerMask((int)layerIndex, mask);
    }

    /// <summary>Sets whether a layer is added to the layers below it instead of replacing them.</summary>
    public void SetLayerAdditive(uint layerIndex, bool value)
    {
        if (HotFix.Replaces(614, this, layerIndex, value))
            return;
        handle.SetLayerAdditive((int)layerIndex, value);
    }
}
