using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// The sky as the air makes it from the light of the sun, in the place of the painted one. What the air does is kept in tables, which are
/// made anew when the air or the sun has changed. Things are lit by this sky and reflect it, through a small picture of it.
/// </summary>
[ScriptApi]
public sealed partial class RenderFeatureSkyAtmosphere : INBRPRenderFeature
{
    const string LutPass = "SkyAtmosphereLut";
    const string CapturePass = "Skylight Capture";
    const string IrradiancePass = "Skylight Capture Texutre Process";
    const string DrawPass = "Draw Atmosphere";

    const int IrradiancePoint = (int)InjectPoint.RenderSkyAtmosphereSkylightCapture + 1;

    /// <summary>So many metres up or down make no difference to the sky.</summary>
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

    static SkyAtmosphere Air => VolumeManager.stack.GetComponent<SkyAtmosphere>();

    /// <summary>The frame has the sky's light and its reflection for objects.</summary>
    public bool CapturesSkylight => Air.CaptureSkylight.value;

    /// <summary>
    /// Needs a sun or a moon, and a camera without a sky of its own. An even view that is drawn over another camera's picture, as that of the UI is, shows no sky and nothing that
    /// stands under it.
    /// </summary>
    public override bool IsActive(NBRPRenderGraph graph)
    {
        LightData lights = graph.FrameData.lightData;
        CameraData camera = graph.FrameData.cameraData;
        return lights.mainLightIndex >= 0
            && lights.visibleLights[lights.mainLightIndex].lightType == LightType.Directional
            && !(camera.drawsOver && camera.camera.orthographic)
            && camera.camera.GetComponent<Skybox>() is not { enabled: true }
            && m_atmosphereMat.Exists()
            && base.IsActive(graph)
            && Air.IsActive();
    }

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context)
    {
        graph.AddRenderPass(LutPass, InjectPoint.RenderSkyAtmosphereLUTs, setUpTables, renderTables);
        if (CapturesSkylight)
        {
            graph.AddRenderPass(CapturePass, InjectPoint.RenderSkyAtmosphereSkylightCapture, setUpCapture, renderCapture);
            graph.AddRenderPass(IrradiancePass, IrradiancePoint, setUpIrradiance, renderIrradiance);
        }
        if (graph.FrameData.showsSky)
            graph.AddRenderPass(DrawPass, InjectPoint.RenderSkyAtmosphere, SetUpSky, renderSky);
    }

    /// <summary>The first passes of the frame ask already how much of the sun's light is left.</summary>
    public override void PrepareFrame(PassSetUpContext ctx)
    {
        Air.AtmosphereSetup();
        Air.ComputeViewAndLightData(ctx.graph.FrameData.cameraData, Sun(ctx.graph));
    }

    /// <summary>What is left of the sun's light when it reaches the ground.</summary>
    internal static Color TransmittanceTo(Vector3 sun) => Air.GetTransmittanceAtGroundLevel(sun);

    static VisibleLight Sun(NBRPRenderGraph graph) =>
        graph.FrameData.lightData.visibleLights[graph.FrameData.lightData.mainLightIndex];

    /// <summary>A number for all that decides how light goes through the air.</summary>
    static int HashOfMedium(SkyAtmosphere air)
    {
        var hash = new HashCode();
        hash.Add(air.BottomRadiusKm);
        hash.Add(air.TopRadiusKm);
        hash.Add(air.uRayleighScattering);
        hash.Add(air.RayleighDensityExpScale);
        hash.Add(air.uMieScattering);
        hash.Add(air.uMieAbsorption);
        hash.Add(air.MieDensityExpScale);
        hash.Add(air.uMieAnisotropy);
        hash.Add(air.uOtherAbsorption);
        hash.Add(air.AbsorptionDensity0LayerWidth);
        hash.Add(air.AbsorptionDensity0LinearTerm);
        hash.Add(air.AbsorptionDensity0ConstantTerm);
        hash.Add(air.uGroundAlbedo);
        hash.Add(air.uMultiScatteringFactor);
        return hash.ToHashCode();
    }

    /// <summary>The same for what the sky looks like.</summary>
    static int HashOfSky(NBRPRenderGraph graph)
    {
        SkyAtmosphere air = Air;
        return HashCode.Combine(
            HashOfMedium(air),
            air.Light0Illuminance,
            (Vector3)Sun(graph).localToWorldMatrix.GetColumn(2),
            air.uSkyLuminanceFactor,
            MathF.Round(air.SkyPlanetCenterAndViewHeight.w / HeightStep)
        );
    }
}
