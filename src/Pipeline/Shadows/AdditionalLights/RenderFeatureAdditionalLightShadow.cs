/*
 * Prepares the shadow map of the additional lights for a frame and adds the passes that draw it.
 * AddRenderPasses first lets AdditionalLightShadow.Setup assign the tiles, then describes each
 * tile and its light to the cache, and finally adds a cache pass and a shadow pass. The passes
 * object is shared by all instances and gets its cache from the frame.
 */
using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Draws the shadow map of the spot and point lights.</summary>
[ScriptApi]
public sealed class RenderFeatureAdditionalLightShadow : INBRPRenderFeature
{
    /// <summary>
    /// The size is read through a delegate because Setup can change it in each frame.
    /// </summary>
    static readonly ShadowMapPasses passes = new(
        RTNameConst.AdditionalLightShadowMap,
        RTNameConst.AdditionalLightShadowMapCache,
        static frame => frame.shadowData.additionalLightCache,
        static () => (AdditionalLightShadow.renderTargetWidth, AdditionalLightShadow.renderTargetHeight),
        AdditionalLightShadow.RenderAdditionalShadowmapAtlas
    );

    /// <summary>Returns whether the feature is active. Reflection cubemaps are rendered without these shadows.</summary>
    public override bool IsActive(NBRPRenderGraph graph) =>
        base.IsActive(graph) && graph.FrameData.cameraData.camera.cameraType is CameraType.Game or CameraType.SceneView;

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context)
    {
        // Must come first, because it fills Slices and sets the texture size. If it returns false,
        // the cache is not touched and no passes are added.
        if (!AdditionalLightShadow.Setup(graph.FrameData))
            return;
        NBRPRenderingData frame = graph.FrameData;
        ShadowCache cache = frame.shadowData.additionalLightCache;
        // Without an active cache feature, the layer mask is empty.
        cache.Begin(frame, graph.GetActiveRenderFeature<RenderFeatureAdditionalLightShadowCache>()?.m_CacheLayer ?? default);
        foreach (ref readonly ShadowSlice slice in AdditionalLightShadow.Slices)
        {
            cache.Add(slice.Data);
            // Runs once per tile, so a point light is added six times.
            cache.Add(frame, slice.LightIndex);
        }
        cache.End();
        passes.AddRenderPasses(
            graph,
            RenderPassNameConst.AdditionalLightShadowCachePass,
            InjectPoint.RenderAdditionalShadowCache,
            RenderPassNameConst.AdditionalLightShadowPass,
            InjectPoint.RenderAdditionalShadow
        );
    }
}
