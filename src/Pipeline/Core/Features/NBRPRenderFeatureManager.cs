using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Finds the active features of a camera's frame, tells them when that changes, and lets them add their passes.</summary>
public sealed class NBRPRenderFeatureManager
{
    /// <summary>The features of this frame, by their exact class.</summary>
    internal Dictionary<Type, INBRPRenderFeature> Active { get; } = [];

    public void SetUpRenderFeatures(NBRPRenderGraph graph, RenderContext context, CommandBuffer cmd, NBRPRenderConfig config) =>
        throw new NotImplementedException();
}
