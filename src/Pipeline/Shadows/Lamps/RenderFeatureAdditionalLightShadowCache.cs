using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Lets <see cref="RenderFeatureAdditionalLightShadow"/> keep the shadows of what stands still in the light of lamps, while these do so
/// too.
/// </summary>
[ScriptApi]
public sealed class RenderFeatureAdditionalLightShadowCache : INBRPRenderFeature
{
    /// <summary>The layers of what stands still. Anything that moves there is drawn anew all the time.</summary>
    public LayerMask m_CacheLayer;

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) { }
}
