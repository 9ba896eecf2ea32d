using Engine;

namespace NimbraRenderer;

/// <summary>What a set-up function works with; good for that one call.</summary>
[ScriptApi(WithoutMembers = true)]
public sealed class PassSetUpContext : ObjectAlloc
{
    public NBRPRenderGraph graph { get; internal set; } = null!;
    public NBRPRenderPass pass { get; internal set; } = null!;

    public void Reset() => (graph, pass) = (null!, null!);
}
