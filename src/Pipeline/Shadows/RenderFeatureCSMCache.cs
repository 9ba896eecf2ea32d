using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

[ScriptApi]
public enum CacheType
{
    Frame = 0,
    Distance = 1,
}

/// <summary>
/// Lets <see cref="RenderFeatureCSM"/> keep the shadows of what stands still in the main light, while the camera and the light do so too.
/// </summary>
[ScriptApi]
public sealed class RenderFeatureCSMCache : INBRPRenderFeature
{
    /// <summary>The layers of what stands still. Anything that moves there is drawn anew all the time.</summary>
    public LayerMask m_layerMask;

    // For scripts. Whatever changes the shadows has them drawn anew at once, so nothing goes by these.
    public CacheType m_cacheType = CacheType.Distance;
    public int m_CacheFrame = 8;
    public float m_CacheDistance = 100f;

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) { }
}
