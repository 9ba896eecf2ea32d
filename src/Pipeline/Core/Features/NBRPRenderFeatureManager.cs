using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Determines the active features of a camera's frame, notifies features when they become active or inactive, and lets the
/// active features add their passes.
/// </summary>
public sealed class NBRPRenderFeatureManager
{
    readonly List<INBRPRenderFeature> activeFeatures = [];

    // Whether each feature was active in the camera's previous frame, by instance ID.
    readonly Dictionary<int, bool> previousStates = [];

    /// <summary>
    /// Gets the active features of this frame in the order of the configuration. Each class occurs at most once.
    /// </summary>
    internal List<INBRPRenderFeature> ActiveFeatures => activeFeatures;

    public void SetUpRenderFeatures(NBRPRenderGraph graph, RenderContext context, CommandBuffer cmd, NBRPRenderConfig config)
    {
        activeFeatures.Clear();
        bool isFirstFrame = previousStates.Count == 0;
        foreach (INBRPRenderFeature? feature in config.m_RendererFeatures)
        {
            if (!feature.Exists())
                continue;
            bool isActive = feature.IsActive(graph) && context.IsIncluded(feature, isRequired: isFirstFrame);
            if (isActive)
                Add(feature);
            NotifyFeature(feature, isActive, context, cmd);
        }
        foreach (INBRPRenderFeature feature in activeFeatures)
            feature.AddRenderPasses(graph, context);
    }

    /// <summary>Returns the active feature of exactly this class, or null.</summary>
    internal INBRPRenderFeature? Find(Type type)
    {
        foreach (INBRPRenderFeature feature in activeFeatures)
            if (feature.GetType() == type)
                return feature;
        return null;
    }

    internal void FrameEnd() => activeFeatures.Clear();

    // Features find each other by class, so only one feature of a class can be active.
    void Add(INBRPRenderFeature feature)
    {
        if (Find(feature.GetType()) is { } existing)
            throw new InvalidOperationException(
                $"{existing} and {feature} are both active. Only one feature per class can be active."
            );
        activeFeatures.Add(feature);
    }

    void NotifyFeature(INBRPRenderFeature feature, bool isActive, RenderContext context, CommandBuffer cmd)
    {
        int id = feature.GetInstanceID();
        if (previousStates.TryGetValue(id, out bool wasActive) && wasActive == isActive)
            return;
        if (isActive)
            feature.OnActive(context, cmd);
        else
            feature.OnDeactive(context, cmd);
        previousStates[id] = isActive;
    }
}
