using Engine;
using Engine.Rendering;
using NimbraRenderer;
using Tests;

namespace RenderFeaturesTests.Weather;

/// <summary>Tests the sky and its light at different times of day.</summary>
public class AtmosphereTests : EffectTest
{
    readonly SkyAtmosphere air;
    readonly Light sun;

    public AtmosphereTests()
    {
        sun = AddSun(40f, 90f);
        camera.clearFlags = CameraClearFlags.Skybox;
        air = look.Add<SkyAtmosphere>();
        air.Enable.Override(true);
        air.SkyLuminanceFactor.Override(new(0.2f, 0.2f, 0.2f));
        // Disable the clouds, which would cover the sky.
        var feature = (RenderFeatureSkyAtmosphere)config.m_RendererFeatures.Find(one => one is RenderFeatureSkyAtmosphere)!;
        feature.m_atmosphereMat = new(feature.m_atmosphereMat!);
        feature.m_atmosphereMat.SetFloat("_CloudCover", -1f);
    }

    [Fact]
    public void ScriptsChooseTheSizesOfTheTables()
    {
        Color before = SkyAt(30f, 0f);
        air.SkyViewLutSize = new(96, 52);
        air.SkylightCubemapSize = new(32, 32);
        Color after = SkyAt(30f, 0f);
        Assert.Equal(new(96, 52), VolumeManager.stack.GetComponent<SkyAtmosphere>().SkyViewLutSize);
        Assert.Equal(before.b, after.b, 0.03f);
    }

    /// <summary>
    /// The sky appears when the driver has compiled its shaders. It must not use tables that could not be filled until then.
    /// </summary>
    [Fact]
    public void TheSkyCanBeSwitchedOnInMidGame()
    {
        air.Enable.Override(false);
        // Use values that no other test uses, so that the tables have to be calculated.
        air.MieScatteringScale.Override(1.01f);
        Color before = SkyAt(30f, 0f);
        Device.DrawsNewThingsLater = true;
        try
        {
            air.Enable.Override(true);
            Waiting.Until(() => Seen() != before, RenderFrame);
        }
        finally
        {
            Device.DrawsNewThingsLater = false;
            Device.End();
        }
        Color sky = Seen();
        air.Enable.Override(false);
        RenderFrame();
        air.MieScatteringScale.Override(1.02f);
        air.Enable.Override(true);
        Assert.Equal(SkyAt(30f, 0f).b, sky.b, 0.02f);
    }

    static SkyAtmosphere Medium()
    {
        var air = new SkyAtmosphere();
        air.AtmosphereSetup();
        return air;
    }

    Color SkyAt(float height, float direction)
    {
        camera.transform.rotation = Quaternion.Euler(-height, direction, 0f);
        RenderFrame();
        return Seen();
    }

    [Fact]
    public void LittleOfALowSunIsLeft()
    {
        SkyAtmosphere air = Medium();
        Color noon = air.GetTransmittanceAtGroundLevel(Vector3.up);
        Color evening = air.GetTransmittanceAtGroundLevel(new(1f, 0.05f, 0f));
        Color below = air.GetTransmittanceAtGroundLevel(new(1f, -0.2f, 0f));
        Assert.InRange(noon.g, 0.8f, 1f);
        Assert.True(evening.r > 2f * evening.g && evening.g > 2f * evening.b);
        Assert.InRange(below.r, 0f, 0.001f);
        // A direction of length zero counts as horizontal.
        Assert.Equal(air.GetTransmittanceAtGroundLevel(Vector3.right), air.GetTransmittanceAtGroundLevel(default));
        air.TransmittanceMinLightElevationAngle.Override(5f);
        Assert.Equal(
            air.GetTransmittanceAtGroundLevel(new(0f, MathF.Sin(5f * Mathf.Deg2Rad), MathF.Cos(5f * Mathf.Deg2Rad))).g,
            air.GetTransmittanceAtGroundLevel(Vector3.down).g,
            0.0001f
        );
        Assert.Equal(Color.white, new SkyAtmosphere().GetTransmittanceAtGroundLevel(Vector3.up));

        SkyAtmosphere clear = Medium();
        clear.MieScatteringScale.Override(0f);
        clear.MieAbsorptionScale.Override(0f);
        clear.AtmosphereSetup();
        Assert.InRange(clear.GetTransmittanceAtGroundLevel(Vector3.down).r, 0f, 0.001f);
    }

    [Fact]
    public void TheLayerHighAboveIsATent()
    {
        SkyAtmosphere air = Medium();
        Assert.Equal(1f, 25f * air.AbsorptionDensity0LinearTerm + air.AbsorptionDensity0ConstantTerm, 0.0001f);
        Assert.Equal(1f, 25f * air.AbsorptionDensity1LinearTerm + air.AbsorptionDensity1ConstantTerm, 0.0001f);
        Assert.Equal(0f, 40f * air.AbsorptionDensity1LinearTerm + air.AbsorptionDensity1ConstantTerm, 0.0001f);
        air.TipValue.Override(0f);
        air.AtmosphereSetup();
        Assert.Equal(
            (0f, 0f, 0f),
            (air.AbsorptionDensity0LayerWidth, air.AbsorptionDensity0LinearTerm, air.AbsorptionDensity1ConstantTerm)
        );
    }

    [Fact]
    public void TheSkySaysHowFarThingsSeemToBeInTheHaze()
    {
        look.Add<Haze>().density.Override(0.005f);
        air.AerialPerspectiveStartDepth.Override(0.001f);
        AddGlow(new(0f, 0f, 50f), new(100f, 100f, 1f), Color.black);
        RenderFrame();
        float near = Seen().b;
        air.AerialPespectiveViewDistanceScale.Override(3f);
        RenderFrame();
        Assert.True(near > 0f && Seen().b > 2f * near, $"{near} {Seen().b}");
        air.AerialPerspectiveStartDepth.Override(0.06f);
        RenderFrame();
        Assert.Equal(0f, Seen().b);
    }

    /// <summary>When a script changes the time of day, the haze on distant objects follows immediately.</summary>
    [Fact]
    public void TheHazeKeepsUpWithTheSun()
    {
        look.Add<Haze>().density.Override(1f);
        air.AerialPerspectiveStartDepth.Override(0.001f);
        AddGlow(new(0f, 0f, 50f), new(100f, 100f, 1f), Color.black);
        RenderFrame();
        Color noon = Seen();
        sun.transform.rotation = Quaternion.Euler(3f, 90f, 0f);
        RenderFrame();
        Color evening = Seen();
        for (int i = 0; i < 6; i++)
            RenderFrame();
        Assert.True(noon.b > 1.5f * evening.b, $"{noon} {evening}");
        Assert.Equal(Seen(), evening);
    }

    /// <summary>
    /// A portrait with separate lighting does not change the image of the scene, and the time of day of the scene does not affect
    /// the portrait.
    /// </summary>
    [Fact]
    public void EachCameraHasTheHourOfItsVolumes()
    {
        const int OfPortrait = 1 << 7;
        look.Add<Haze>().density.Override(0.02f);
        air.AerialPerspectiveStartDepth.Override(0.001f);
        AddHour(look, Color.red);
        AddBox(new(0f, 0f, 20f), new(100f, 100f, 1f), Color.white);
        camera.GetComponent<NimbraAdditionalCameraData>()!.volumeLayerMask = ~OfPortrait;
        RenderFrame();
        Color alone = Seen();

        Volume stage = new SceneObject("Stage").AddComponent<Volume>();
        stage.sceneObject.layer = 7;
        stage.priority = 1f;
        AddHour(stage.profile, Color.blue);
        Camera other = AddCamera(default, Vector3.forward);
        other.sceneObject.AddComponent<NimbraAdditionalCameraData>();
        RenderTexture portrait = other.targetTexture = new(16, 16, 24, GraphicsFormat.R8G8B8A8_SRGB);
        for (int i = 0; i < 6; i++)
            RenderFrame();
        Color shown = PixelOf(portrait, 8, 8);
        Assert.Equal(alone, Seen());
        Assert.True(alone.r > 2f * alone.b && shown.b > 2f * shown.r, $"{alone} {shown}");
    }

    static void AddHour(VolumeProfile look, Color light)
    {
        look.Add<SceneSetting>().isActive.Override(true);
        SceneDaytime hour = look.Add<SceneDaytime>();
        hour.isActive.Override(true);
        hour.sunColor.Override(light);
        hour.sunDirection.Override(new(0f, -1f, 1f));
        hour.skyColor.Override(Color.black);
    }

    [Fact]
    public void AnEyeBelowTheGroundIsLiftedOutOfIt()
    {
        camera.transform.position = new(0f, -3000f, 0f);
        RenderFrame();
        SkyAtmosphere seen = VolumeManager.stack.GetComponent<SkyAtmosphere>();
        Assert.Equal(6360005f, seen.SkyPlanetCenterAndViewHeight.w, 1.5f);
        Assert.True(seen.SkyWorldCameraOrigin.y > 0f);
    }

    [Fact]
    public void EachHourHasItsColors()
    {
        Color noon = SkyAt(60f, 0f);
        Assert.True(noon.b > 1.5f * noon.r && noon.b > 0.1f);
        sun.transform.rotation = Quaternion.Euler(2f, 90f, 0f);
        Color aroundTheSun = SkyAt(4f, 250f);
        Color opposite = SkyAt(4f, 90f);
        Assert.True(aroundTheSun.r > 1.5f * aroundTheSun.b && aroundTheSun.r > opposite.r);
        sun.transform.rotation = Quaternion.Euler(-20f, 90f, 0f);
        Assert.InRange(SkyAt(60f, 0f).b, 0f, 0.02f);
    }

    [Theory]
    [InlineData(50f)]
    [InlineData(3f)]
    public void TheHorizonHasNoSeam(float height)
    {
        sun.transform.rotation = Quaternion.Euler(height, 90f, 0f);
        SkyAt(0f, 0f);
        Color above = Seen(y: Height / 2);
        Color below = Seen(y: Height / 2 - 1);
        Assert.True(above.r > 0.01f);
        Assert.Equal(above.r, below.r, 0.03f);
        Assert.Equal(above.b, below.b, 0.03f);
    }

    /// <summary>Colors that were drawn into the table remain until the sun moves, so the table was not recalculated.</summary>
    [Fact]
    public void TablesAreMadeWhenSomethingHasChanged()
    {
        SkyAt(30f, 0f);
        NBRPRenderResourceManager resources = passes.Graph!.Resources;
        RenderTexture table = resources.GetRenderTexture(resources.GetHandle(RTNameConst.SkyViewLut, ResourceType.Texture))!;
        Run(commands =>
        {
            commands.SetRenderTarget(table);
            commands.ClearTargets(depth: false, color: true, new(0f, 2f, 0f));
        });
        Color painted = SkyAt(40f, 10f);
        Assert.True(painted.g > 0.1f && painted.b == 0f);
        sun.transform.rotation = Quaternion.Euler(41f, 90f, 0f);
        Assert.True(SkyAt(40f, 10f).b > 0.1f);
    }

    [Fact]
    public void ThingsAreLitByTheSky()
    {
        // Look at the side that faces away from the sun.
        AddBox(new(0f, 0f, 5f), Vector3.one * 3f, Color.white);
        sun.transform.rotation = Quaternion.Euler(30f, 180f, 0f);
        SceneLighting.ambientProbe = default;
        Color shade = SkyAt(0f, 0f);
        Assert.True(shade.b > 1.1f * shade.r && shade.b > 0.02f);
        sun.transform.rotation = Quaternion.Euler(-20f, 180f, 0f);
        Assert.InRange(SkyAt(0f, 0f).b, 0f, 0.01f);
    }

    /// <summary>The ambient light from the sky includes the height fog, also high above the ground.</summary>
    [Fact]
    public void ThingsAreLitByTheFogBeforeTheSky()
    {
        ExponentialHeightFog fog = look.Add<ExponentialHeightFog>();
        fog.Enable.Override(true);
        fog.FogIntensity.Override(0.05f);
        fog.FogHeightFallOff.Override(0.001f);
        fog.StartDistance.Override(100f);
        fog.SkyAtmophereContribution.Override(0f);
        fog.FogInscatteringColor.Override(Color.red);
        AddBox(new(0f, 100f, 5f), Vector3.one * 3f, Color.white);
        camera.transform.position = new(0f, 100f, 0f);
        sun.transform.rotation = Quaternion.Euler(30f, 180f, 0f);
        SceneLighting.ambientProbe = default;
        Color shade = SkyAt(0f, 0f);
        Assert.True(shade.r > 0.1f && shade.b < 0.1f * shade.r, $"{shade}");
    }

    /// <summary>If the effect is disabled, it adds no pass. The sky needs a directional light.</summary>
    [Fact]
    public void NothingIsDrawnWhereNoSkyBelongs()
    {
        air.Enable.value = false;
        RenderFrame();
        Assert.DoesNotContain("SkyAtmosphereLut", passes.Names);
        air.Enable.value = true;
        air.CaptureSkylight.Override(false);
        RenderFrame();
        Assert.Contains("Draw Atmosphere", passes.Names);
        Assert.DoesNotContain("Skylight Capture", passes.Names);
        sun.enabled = false;
        RenderFrame();
        Assert.DoesNotContain("Draw Atmosphere", passes.Names);
    }
}
