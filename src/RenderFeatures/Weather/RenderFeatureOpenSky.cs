using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Determines which surfaces are under the open sky and get wet when it rains. Static objects around the camera are drawn from
/// above to a depth map, which all shaders can read. The map is only redrawn when the camera has moved far enough or the static
/// objects have changed.
/// </summary>
[ScriptApi]
public sealed class RenderFeatureOpenSky : INBRPRenderFeature
{
    const string MapName = "OpenSkyMap";
    const int Resolution = 256;

    /// <summary>Half the side length in meters of the area that the map covers. Everything outside counts as open.</summary>
    const float HalfSize = 64f;
    const float Height = 200f;

    /// <summary>
    /// The grid spacing in meters to which the center of the map is rounded. The map is redrawn when the rounded center
    /// changes.
    /// </summary>
    const float RedrawDistance = 16f;

    static readonly int openSkyMap = Shader.PropertyToID("_OpenSkyMap");
    static readonly int openSky = Shader.PropertyToID("g_OpenSky");
    static readonly int shadowBias = Shader.PropertyToID("_ShadowBias");
    static readonly int lightDirection = Shader.PropertyToID("_LightDirection");

    readonly SetUpFunc<Data> setUp;
    readonly RenderFunc<Data> render;

    /// <summary>The layers of the objects that keep off the rain.</summary>
    public LayerMask m_Layer;

    public RenderFeatureOpenSky() => (setUp, render) = (SetUp, Render);

    public override bool IsActive(NBRPRenderGraph graph) =>
        base.IsActive(graph)
        && !graph.FrameData.cameraData.drawsOverOthers
        && VolumeManager.stack.GetComponent<SceneSetting>().IsActive()
        && VolumeManager.stack.GetComponent<SceneWeather>() is { precipitation.value: > 0f } weather
        && weather.IsActive();

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) =>
        graph.AddRenderPass("OpenSky", InjectPoint.RenderShadowCache, setUp, render);

    void SetUp(PassSetUpContext ctx, ref Data data)
    {
        Vector3 gridPosition = ctx.graph.FrameData.cameraData.camera.transform.position / RedrawDistance;
        data.Top =
            new Vector3(MathF.Round(gridPosition.x), MathF.Round(gridPosition.y), MathF.Round(gridPosition.z)) * RedrawDistance
            + Vector3.up * (Height / 2f);
        TextureDesc desc = NBRPShadowUtils.GetShadowMapDesc(Resolution, Resolution, MainLightCSM.k_ShadowmapBufferBits);
        int contentHash = HashCode.Combine(data.Top, ctx.graph.FrameData.cullResult.GetLayerVersion(m_Layer));
        data.Map = ctx.graph.CreatePersistentTexture(MapName, desc, out data.IsNew, contentHash);
        ctx.pass.OutputTextureAsColor(data.Map, LoadStoreActionType.LoadLoad, LoadStoreActionType.StoreStore);
        ctx.pass.AvoidCull = true;
    }

    void Render(PassRenderContext ctx, ref Data data)
    {
        ctx.cmd.SetGlobalVector(openSky, new(data.Top.x, data.Top.y, data.Top.z, 0.5f / HalfSize));
        if (data.IsNew)
            RenderMap(ctx, data.Top);
        ctx.cmd.SetGlobalTexture(openSkyMap, ctx.pass.GetGraphicIdentier(data.Map));
    }

    void RenderMap(PassRenderContext ctx, Vector3 top)
    {
        Matrix4x4 view = Matrix4x4.identity;
        view.SetRow(0, new(1f, 0f, 0f, -top.x));
        view.SetRow(1, new(0f, 0f, 1f, -top.z));
        view.SetRow(2, new(0f, 1f, 0f, -top.y));
        var projection = Matrix4x4.Ortho(-HalfSize, HalfSize, -HalfSize, HalfSize, 0f, Height);
        var slice = new ShadowSliceData
        {
            viewMatrix = view,
            projectionMatrix = projection,
            resolution = Resolution,
        };
        var settings = new ShadowDrawingSettings(ctx.graph.FrameData.cullResult, 0) { layerMask = m_Layer };
        foreach (Plane plane in FrustumPlanes.From(projection * view))
            settings.splitData.AddCullingPlane(plane);
        ctx.cmd.ClearTargets(depth: true, color: false, default);
        ctx.cmd.SetGlobalVector(shadowBias, default);
        ctx.cmd.SetGlobalVector(lightDirection, Vector3.up);
        ctx.cmd.DisableKeyword(NBRPShaderKeywords.CastingPunctualLightShadow);
        NBRPShadowUtils.RenderShadowSlice(ctx, slice, settings, isStored: true);
        ctx.RestoreView();
    }

    struct Data
    {
        public ResourceProxy Map;
        public Vector3 Top;
        public bool IsNew;
    }
}
