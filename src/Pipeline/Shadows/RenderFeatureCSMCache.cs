using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Lets <see cref="RenderFeatureCSM"/> keep the shadows of what stands still in the main light, while the camera and the light do so too.
/// </summary>
[ScriptApi]
public sealed class RenderFeatureCSMCache : INBRPRenderFeature
{
    /// <summary>The layers of what stands still. Anything that moves there is drawn anew all the time.</summary>
    public LayerMask m_layerMask;

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) { }
}
