using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Enables caching for <see cref="RenderFeatureAdditionalLightShadow"/>: the shadows of static objects are stored while the
/// lights do not move.
/// </summary>
[ScriptApi]
public sealed class RenderFeatureAdditionalLightShadowCache : INBRPRenderFeature
{
    /// <summary>
    /// The layers with static objects. While an object on these layers moves, all shadows are redrawn in each frame.
    /// </summary>
    public LayerMask m_CacheLayer;

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) { }
}
