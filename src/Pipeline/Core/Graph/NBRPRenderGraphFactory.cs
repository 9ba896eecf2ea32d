namespace NimbraRenderer;

public enum NBRPRenderGraphType
{
    RenderGraphIMR = 0,
    RenderGraphTBDR = 1,
}

public static class NBRPRenderGraphFactory
{
    /// <summary>The graph for devices that draw at once, or the one for those that draw in tiles; null for anything else.</summary>
    public static NBRPRenderGraph? Create(NBRPRenderGraphType type) =>
        type switch
        {
            NBRPRenderGraphType.RenderGraphIMR => new NBRPRenderGraph(),
            NBRPRenderGraphType.RenderGraphTBDR => new NBRPRenderGraphTBDR(),
            _ => null,
        };
}
