using System.Runtime.InteropServices;
using Engine.Animation;

namespace Engine.Playables;

/// <summary>Applies its inputs as layers on top of each other, starting with the first one.</summary>
public sealed class LayerMixerPlayable(PlayableGraph graph, int inputCount) : Playable(graph, inputCount)
{
    readonly List<Layer> layers = [];

    /// <summary>Sets the bones that a layer animates. Null stands for all bones.</summary>
    public void SetLayerMask(int layer, BoneMask? mask) => GetLayer(layer).Mask = mask;

    /// <summary>Sets whether a layer adds its movement to the pose of the previous layers instead of replacing it.</summary>
    public void SetLayerAdditive(int layer, bool isAdditive) => GetLayer(layer).IsAdditive = isAdditive;

    internal override void AddTo(Pose pose, float poseWeight, bool fromStart)
    {
        // If other playables also contribute to the pose, combine the layers in a separate pose first.
        Pose combinedPose = pose;
        if (!pose.IsEmpty || poseWeight < 1f)
        {
            combinedPose = pose.TemporaryPose;
            combinedPose.Clear();
        }
        for (int i = 0; i < inputCount; i++)
            if (GetInput(i) is { } source && GetInputWeight(i) is > 0f and var weight)
                AddLayer(combinedPose, source, Math.Min(weight, 1f), i < layers.Count ? layers[i] : default, fromStart);
        if (combinedPose != pose)
            pose.Add(combinedPose, poseWeight);
    }

    static void AddLayer(Pose pose, Playable source, float weight, Layer layer, bool fromStart)
    {
        Pose layerPose = pose.TemporaryPose;
        layerPose.Clear();
        source.AddTo(layerPose, 1f, fromStart);
        if (layer.IsAdditive)
        {
            Pose startPose = layerPose.TemporaryPose;
            startPose.Clear();
            source.AddTo(startPose, 1f, fromStart: true);
            pose.AddDifference(startPose, layerPose, weight, layer.Mask);
        }
        else
            pose.Overlay(layerPose, weight, layer.Mask);
    }

    ref Layer GetLayer(int layer)
    {
        if ((uint)layer >= (uint)inputCount)
            throw new ArgumentOutOfRangeException(nameof(layer), layer, $"The playable has {inputCount} layers.");
        while (layers.Count <= layer)
            layers.Add(default);
        return ref CollectionsMarshal.AsSpan(layers)[layer];
    }

    struct Layer
    {
        public BoneMask? Mask;
        public bool IsAdditive;
    }
}
