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
/// Enables caching for <see cref="RenderFeatureCSM"/>: the shadows of static objects are stored while the camera and the main
/// light do not move. Has no effect if <see cref="RenderFeatureCSM.m_FarInTurn"/> is true.
/// </summary>
[ScriptApi]
public sealed class RenderFeatureCSMCache : INBRPRenderFeature
{
    /// <summary>
    /// The layers with static objects. While an object on these layers moves, all shadows are redrawn in each frame.
    /// </summary>
    public LayerMask m_layerMask;

    // These settings exist for scripts and have no effect: the stored shadows are updated immediately after each relevant change.
    public CacheType m_cacheType = CacheType.Distance;
    public int m_CacheFrame = 8;
    public float m_CacheDistance = 100f;

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) { }
}
