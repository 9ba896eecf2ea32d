namespace NimbraRenderer;

public enum NBRPRenderGraphType
{
    RenderGraphIMR = 0,
    RenderGraphTBDR = 1,
}

public static class NBRPRenderGraphFactory
{
    /// <summary>Creates a graph for immediate-mode GPUs or for tile-based GPUs. Returns null for an unknown type.</summary>
    public static NBRPRenderGraph? Create(NBRPRenderGraphType type) =>
        type switch
        {
            NBRPRenderGraphType.RenderGraphIMR => new NBRPRenderGraph(),
            NBRPRenderGraphType.RenderGraphTBDR => new NBRPRenderGraphTBDR(),
            _ => null,
        };
}
