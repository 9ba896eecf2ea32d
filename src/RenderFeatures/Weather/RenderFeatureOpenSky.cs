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
    const string Map = "OpenSkyMap";
    const int Resolution = 256;

    /// <summary>Half the side length in meters of the area that the map covers. Everything outside counts as open.</summary>
    const float HalfSize = 64f;
    const float Height = 200f;

    /// <summary>The distance in meters by which the camera must move before the map is redrawn.</summary>
    const float Step = 16f;

    static readonly int map = Shader.PropertyToID("_OpenSkyMap");
    static readonly int area = Shader.PropertyToID("g_OpenSky");
    static readonly int shadowBias = Shader.PropertyToID("_ShadowBias");
    static readonly int toLight = Shader.PropertyToID("_LightDirection");

    readonly SetUpFunc<Data> setUp;
    readonly RenderFunc<Data> render;

    /// <summary>The layers of the objects that keep off the rain.</summary>
    public LayerMask m_Layer;

    public RenderFeatureOpenSky() => (setUp, render) = (SetUp, Render);

    public override bool IsActive(NBRPRenderGraph graph) =>
        base.IsActive(graph)
        && !graph.FrameData.cameraData.drawsOver
        && VolumeManager.stack.GetComponent<SceneSetting>().IsActive()
        && VolumeManager.stack.GetComponent<SceneWeather>() is { precipitation.value: > 0f } weather
        && weather.IsActive();

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) =>
        graph.AddRenderPass("OpenSky", InjectPoint.RenderShadowCache, setUp, render);

    void SetUp(PassSetUpContext ctx, ref Data data)
    {
        Vector3 eye = ctx.graph.FrameData.cameraData.camera.transform.position / Step;
        data.Top = new Vector3(MathF.Round(eye.x), MathF.Round(eye.y), MathF.Round(eye.z)) * Step + Vector3.up * (Height / 2f);
        TextureDesc desc = NBRPShadowUtils.GetShadowMapDesc(Resolution, Resolution, MainLightCSM.k_ShadowmapBufferBits);
        int madeFrom = HashCode.Combine(data.Top, ctx.graph.FrameData.cullResult.ChangesOn(m_Layer));
        data.Picture = ctx.graph.CreateLastingTexture(Map, desc, out data.IsNew, madeFrom);
        ctx.pass.OutputTextureAsColor(data.Picture, LoadStoreActionType.LoadLoad, LoadStoreActionType.StoreStore);
        ctx.pass.AvoidCull = true;
    }

    void Render(PassRenderContext ctx, ref Data data)
    {
        ctx.cmd.SetGlobalVector(area, new(data.Top.x, data.Top.y, data.Top.z, 0.5f / HalfSize));
        if (data.IsNew)
            DrawFromAbove(ctx, data.Top);
        ctx.cmd.SetGlobalTexture(map, ctx.pass.GetGraphicIdentier(data.Picture));
    }

    void DrawFromAbove(PassRenderContext ctx, Vector3 top)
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
        foreach (Plane side in FrustumPlanes.From(projection * view))
            settings.splitData.AddCullingPlane(side);
        ctx.cmd.ClearTargets(depth: true, color: false, default);
        ctx.cmd.SetGlobalVector(shadowBias, default);
        ctx.cmd.SetGlobalVector(toLight, Vector3.up);
        ctx.cmd.DisableKeyword(NBRPShaderKeywords.CastingPunctualLightShadow);
        NBRPShadowUtils.RenderShadowSlice(ctx, slice, settings, isKept: true);
        ctx.RestoreView();
    }

    struct Data
    {
        public ResourceProxy Picture;
        public Vector3 Top;
        public bool IsNew;
    }
}
