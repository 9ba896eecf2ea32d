using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Stands in for a feature that is still to be built: others ask whether it is active, and it never is. Whoever builds the
/// feature replaces the base class.
/// </summary>
public abstract class InactiveRenderFeature : INBRPRenderFeature
{
    public sealed override bool IsActive(NBRPRenderGraph graph) => false;

    public sealed override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) { }
}
