using Engine;

namespace NimbraRenderer;

/// <summary>The argument of a pass's set-up function. It is only valid during the call.</summary>
[ScriptApi(WithoutMembers = true)]
public sealed class PassSetUpContext : ObjectAlloc
{
    public NBRPRenderGraph graph { get; internal set; } = null!;
    public NBRPRenderPass pass { get; internal set; } = null!;

    public void Reset() => (graph, pass) = (null!, null!);
}
