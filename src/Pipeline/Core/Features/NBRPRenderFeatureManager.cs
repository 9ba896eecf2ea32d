using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Determines the active features of a camera's frame, notifies features when they become active or inactive, and lets the active
/// ones add their passes.
/// </summary>
public sealed class NBRPRenderFeatureManager
{
    readonly List<INBRPRenderFeature> active = [];

    // Whether each feature was active in the camera's previous frame, by instance ID.
    readonly Dictionary<int, bool> states = [];

    /// <summary>
    /// Gets the active features of this frame in the order of the configuration. Each class occurs at most once.
    /// </summary>
    internal List<INBRPRenderFeature> Active => active;

    public void SetUpRenderFeatures(NBRPRenderGraph graph, RenderContext context, CommandBuffer cmd, NBRPRenderConfig config)
    {
        active.Clear();
        bool isFirstFrame = states.Count == 0;
        foreach (INBRPRenderFeature? feature in config.m_RendererFeatures)
        {
            if (!feature.Exists())
                continue;
            bool isActive = feature.IsActive(graph) && context.Admits(feature, isNeeded: isFirstFrame);
            if (isActive)
                Add(feature);
            Tell(feature, isActive, context, cmd);
        }
        foreach (INBRPRenderFeature feature in active)
            feature.AddRenderPasses(graph, context);
    }

    /// <summary>Returns the active feature of exactly this class, or null.</summary>
    internal INBRPRenderFeature? Find(Type type)
    {
        foreach (INBRPRenderFeature feature in active)
            if (feature.GetType() == type)
                return feature;
        return null;
    }

    internal void FrameEnd() => active.Clear();

    // Features find each other by class, so only one feature of a class can be active.
    void Add(INBRPRenderFeature feature)
    {
        if (Find(feature.GetType()) is { } other)
            throw new InvalidOperationException(
                $"{other} and {feature} are both active. Only one feature per class can be active."
            );
        active.Add(feature);
    }

    void Tell(INBRPRenderFeature feature, bool isActive, RenderContext context, CommandBuffer cmd)
    {
        int id = feature.GetInstanceID();
        if (states.TryGetValue(id, out bool wasActive) && wasActive == isActive)
            return;
        if (isActive)
            feature.OnActive(context, cmd);
        else
            feature.OnDeactive(context, cmd);
        states[id] = isActive;
    }
}
