using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Renders a physically based sky from the light of the sun, instead of the scene's skybox. The light scattering is stored in
/// lookup tables, which are recalculated when the atmosphere or the sun changes. A small cubemap of the sky provides the ambient
/// light and reflections.
/// </summary>
[ScriptApi]
public sealed partial class RenderFeatureSkyAtmosphere : INBRPRenderFeature
{
    const string LutPass = "SkyAtmosphereLut";
    const string CapturePass = "Skylight Capture";
    const string IrradiancePass = "Skylight Capture Texutre Process";
    const string DrawPass = "Draw Atmosphere";

    const int IrradiancePoint = (int)InjectPoint.RenderSkyAtmosphereSkylightCapture + 1;

    /// <summary>The change of the camera height in meters after which the sky is recalculated.</summary>
    const float HeightStep = 250f;

    readonly SetUpFunc<LutData> setUpTables;
    readonly RenderFunc<LutData> renderTables;
    readonly SetUpFunc<SkylightData> setUpCapture;
    readonly RenderFunc<SkylightData> renderCapture;
    readonly SetUpFunc<SkylightData> setUpIrradiance;
    readonly RenderFunc<SkylightData> renderIrradiance;
    readonly RenderFunc<DummyData> renderSky;

    public RenderFeatureSkyAtmosphere()
    {
        (setUpTables, renderTables) = (SetUpTables, RenderTables);
        (setUpCapture, renderCapture) = (SetUpCapture, RenderCapture);
        (setUpIrradiance, renderIrradiance) = (SetUpIrradiance, RenderIrradiance);
        renderSky = RenderSky;
    }

    static SkyAtmosphere Atmosphere => VolumeManager.stack.GetComponent<SkyAtmosphere>();

    /// <summary>Gets whether the sky provides ambient light and reflections for objects.</summary>
    public bool CapturesSkylight => Atmosphere.CaptureSkylight.value;

    /// <summary>
    /// Returns whether the sky is rendered. It requires a directional main light and a camera without its own skybox.
    /// Orthographic cameras that draw over another camera's output, such as the UI camera, have no sky.
    /// </summary>
    public override bool IsActive(NBRPRenderGraph graph)
    {
        LightData lights = graph.FrameData.lightData;
        CameraData camera = graph.FrameData.cameraData;
        return lights.mainLightIndex >= 0
            && lights.visibleLights[lights.mainLightIndex].lightType == LightType.Directional
            && !(camera.drawsOverOthers && camera.camera.orthographic)
            && camera.camera.GetComponent<Skybox>() is not { enabled: true }
            && m_atmosphereMat.Exists()
            && base.IsActive(graph)
            && Atmosphere.IsActive();
    }

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context)
    {
        graph.AddRenderPass(LutPass, InjectPoint.RenderSkyAtmosphereLUTs, setUpTables, renderTables);
        if (CapturesSkylight)
        {
            graph.AddRenderPass(CapturePass, InjectPoint.RenderSkyAtmosphereSkylightCapture, setUpCapture, renderCapture);
            graph.AddRenderPass(IrradiancePass, IrradiancePoint, setUpIrradiance, renderIrradiance);
        }
        if (graph.FrameData.hasSkyBackground)
            graph.AddRenderPass(DrawPass, InjectPoint.RenderSkyAtmosphere, SetUpSky, renderSky);
    }

    /// <summary>
    /// Calculates the atmosphere data before the first pass of the frame, because early passes need the transmittance of the
    /// sunlight.
    /// </summary>
    public override void PrepareFrame(PassSetUpContext ctx)
    {
        Atmosphere.AtmosphereSetup();
        Atmosphere.ComputeViewAndLightData(ctx.graph.FrameData.cameraData, GetSun(ctx.graph));
    }

    /// <summary>Returns the fraction of the sunlight that reaches the ground, for each color channel.</summary>
    internal static Color GetSunTransmittance(Vector3 sunDirection) => Atmosphere.GetTransmittanceAtGroundLevel(sunDirection);

    static VisibleLight GetSun(NBRPRenderGraph graph) =>
        graph.FrameData.lightData.visibleLights[graph.FrameData.lightData.mainLightIndex];

    /// <summary>Returns a hash of all settings that affect the scattering and absorption of light.</summary>
    static int GetMediumHash(SkyAtmosphere atmosphere)
    {
        var hash = new HashCode();
        hash.Add(atmosphere.BottomRadiusKm);
        hash.Add(atmosphere.TopRadiusKm);
        hash.Add(atmosphere.uRayleighScattering);
        hash.Add(atmosphere.RayleighDensityExpScale);
        hash.Add(atmosphere.uMieScattering);
        hash.Add(atmosphere.uMieAbsorption);
        hash.Add(atmosphere.MieDensityExpScale);
        hash.Add(atmosphere.uMieAnisotropy);
        hash.Add(atmosphere.uOtherAbsorption);
        hash.Add(atmosphere.AbsorptionDensity0LayerWidth);
        hash.Add(atmosphere.AbsorptionDensity0LinearTerm);
        hash.Add(atmosphere.AbsorptionDensity0ConstantTerm);
        hash.Add(atmosphere.uGroundAlbedo);
        hash.Add(atmosphere.uMultiScatteringFactor);
        return hash.ToHashCode();
    }

    /// <summary>Returns a hash of all values that affect the appearance of the sky.</summary>
    static int GetSkyHash(NBRPRenderGraph graph)
    {
        SkyAtmosphere atmosphere = Atmosphere;
        return HashCode.Combine(
            GetMediumHash(atmosphere),
            atmosphere.Light0Illuminance,
            (Vector3)GetSun(graph).localToWorldMatrix.GetColumn(2),
            atmosphere.uSkyLuminanceFactor,
            MathF.Round(atmosphere.SkyPlanetCenterAndViewHeight.w / HeightStep)
        );
    }
}
