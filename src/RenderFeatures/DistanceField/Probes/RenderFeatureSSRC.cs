using Engine;
using Engine.Rendering;

namespace NimbraRenderer.GlobalSDF;

/// <summary>
/// Light that comes from probes on the screen, by way of the field of distances. It adds no pass: nothing runs its kernels.
/// </summary>
[ScriptApi]
public sealed class RenderFeatureSSRC : INBRPRenderFeature
{
    public ComputeShader? shader;

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) { }
}
