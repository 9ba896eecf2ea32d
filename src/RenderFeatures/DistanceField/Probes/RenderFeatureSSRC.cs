using Engine;
using Engine.Rendering;

namespace NimbraRenderer.GlobalSDF;

/// <summary>
/// Indirect lighting with screen-space probes and the global distance field. This feature is not implemented: it adds no pass,
/// and nothing uses its kernels.
/// </summary>
[ScriptApi]
public sealed class RenderFeatureSSRC : INBRPRenderFeature
{
    public ComputeShader? shader;

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) { }
}
