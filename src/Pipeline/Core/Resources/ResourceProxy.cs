namespace NimbraRenderer;

/// <summary>
/// Stands for a texture or compute buffer of the render graph. The real one exists from the first pass that writes it to
/// the last that uses it; a persistent one stays until the camera goes. Handles are good for the frame, persistent ones as
/// long as the graph.
/// </summary>
public sealed class ResourceProxy
{
    /// <summary>Stands for what the previous pass drew, under the name "PrePassOut", until the graph knows what that is.</summary>
    public static ResourceProxy PrePassOutProxy { get; } = new();

    public ResourceType Type { get; internal set; }

    /// <summary>Keeps its content from frame to frame.</summary>
    public bool IsPersistent { get; internal set; }

    /// <summary>Belongs to one pass alone.</summary>
    public bool IsInternal { get; internal set; }

    /// <summary>All of the content is written anew, so that the old one need not be kept.</summary>
    public bool IsOverwrite { get; set; }

    internal List<NBRPRenderPass> ReadPasses { get; } = [];
    internal List<NBRPRenderPass> WritePasses { get; } = [];
}
