using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// The base class for features that are not implemented yet and are therefore never active. Other features can already check for
/// them. To implement such a feature, replace its base class.
/// </summary>
public abstract class InactiveRenderFeature : INBRPRenderFeature
{
    public sealed override bool IsActive(NBRPRenderGraph graph) => false;

    public sealed override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) { }
}
