using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Finds the active features of a camera's frame, tells them when that changes, and lets them add their passes.</summary>
public sealed class NBRPRenderFeatureManager
{
    readonly List<INBRPRenderFeature> active = [];

    // Whether each feature was active when the camera last met it, by the number of the object.
    readonly Dictionary<int, bool> states = [];

    /// <summary>Those of this frame in the order of the configuration; no two of one class.</summary>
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

    /// <summary>The active feature of exactly this class.</summary>
    internal INBRPRenderFeature? Find(Type type)
    {
        foreach (INBRPRenderFeature feature in active)
            if (feature.GetType() == type)
                return feature;
        return null;
    }

    internal void FrameEnd() => active.Clear();

    // Other features ask for a feature by its class, so the class has to say which one is meant.
    void Add(INBRPRenderFeature feature)
    {
        if (Find(feature.GetType()) is { } other)
            throw new InvalidOperationException($"{other} and {feature} are both active: only one of a class can be");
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
