/*
 * Checks the sky in two ways: by rendering it with a sun and reading pixels, and by calling the
 * calculations of SkyAtmosphere directly. The constructor prepares the rendered variant with an
 * enabled atmosphere in the inherited profile, a sun and a sky without clouds, and RenderSkyAt
 * turns the camera before it renders. Direct calculations use separate components from
 * CreateAtmosphere, which need AtmosphereSetup before they return results. Most checks compare
 * color channels or two frames, since exact sky colors are not fixed.
 */
using Engine;
using Engine.Rendering;
using NimbraRenderer;
using Tests;

namespace RenderFeaturesTests.Weather;

/// <summary>Tests the sky and its light at different times of day.</summary>
public class AtmosphereTests : EffectTest
{
    /// <summary>
    /// This component is the one that affects rendering. Tests of the plain calculations declare a
    /// local variable of the same name, which hides this field.
    /// </summary>
    readonly SkyAtmosphere atmosphere;
    readonly Light sun;

    public AtmosphereTests()
    {
        // The light travels towards positive x, so the sun itself stands in the opposite
        // direction, at a heading of 270 degrees. Tests that look towards or away from it rely on
        // this.
        sun = AddSun(40f, 90f);
        camera.clearFlags = CameraClearFlags.Skybox;
        atmosphere = profile.Add<SkyAtmosphere>();
        atmosphere.Enable.Override(true);
        atmosphere.SkyLuminanceFactor.Override(new(0.2f, 0.2f, 0.2f));
        // Disable the clouds, which would cover the sky.
        var feature = (RenderFeatureSkyAtmosphere)
            config.m_RendererFeatures.Find(candidate => candidate is RenderFeatureSkyAtmosphere)!;
        // The feature gets its own copy of the material, so that removing the clouds does not
        // change the material it had before.
        feature.m_atmosphereMat = new(feature.m_atmosphereMat!);
        feature.m_atmosphereMat.SetFloat("_CloudCover", -1f);
    }

    /// <summary>
    /// The sizes are plain properties and not overrides. The check on the volume stack shows that
    /// they are still carried over from the profile, and the color may change only slightly with
    /// the resolution.
    /// </summary>
    [Fact]
    public void LookupTableSizesCanChange()
    {
        Color initialColor = RenderSkyAt(30f, 0f);
        atmosphere.SkyViewLutSize = new(96, 52);
        atmosphere.SkylightCubemapSize = new(32, 32);
        Color finalColor = RenderSkyAt(30f, 0f);
        Assert.Equal(new(96, 52), VolumeManager.stack.GetComponent<SkyAtmosphere>().SkyViewLutSize);
        Assert.Equal(initialColor.b, finalColor.b, 0.03f);
    }

    /// <summary>
    /// The sky appears when the driver has compiled its shaders. It must not use tables that could not be filled until then.
    /// </summary>
    [Fact]
    public void EnabledSkyAppearsWithCompleteTables()
    {
        atmosphere.Enable.Override(false);
        // Use values that no other test uses, so that the tables have to be calculated.
        atmosphere.MieScatteringScale.Override(1.01f);
        // The sky is still disabled here, so this color is what the screen shows without it. The
        // loop below waits for the first frame that differs.
        Color initialColor = RenderSkyAt(30f, 0f);
        Device.CompilesInBackground = true;
        try
        {
            atmosphere.Enable.Override(true);
            Waiting.Until(() => ScreenColor() != initialColor, RenderFrame);
        }
        finally
        {
            // The switch belongs to the device and not to this test, so it has to be reset even if
            // waiting fails.
            Device.CompilesInBackground = false;
            Device.End();
        }
        // This is the first frame in which the sky appeared. Rendering again before reading it
        // could hide a frame drawn with incomplete tables.
        Color sky = ScreenColor();
        atmosphere.Enable.Override(false);
        RenderFrame();
        // Another new value forces the tables to be calculated again, this time without compiling
        // in the background. The step from 1.01 to 1.02 is small enough for the colors to agree
        // within 0.02.
        atmosphere.MieScatteringScale.Override(1.02f);
        atmosphere.Enable.Override(true);
        Assert.Equal(RenderSkyAt(30f, 0f).b, sky.b, 0.02f);
    }

    /// <summary>
    /// Returns a component that is in no volume and whose derived values are calculated. Without
    /// AtmosphereSetup, the transmittance is plain white, as LowSunIsDimmedAndReddened checks.
    /// </summary>
    static SkyAtmosphere CreateAtmosphere()
    {
        var atmosphere = new SkyAtmosphere();
        atmosphere.AtmosphereSetup();
        return atmosphere;
    }

    /// <summary>
    /// The height is the angle above the horizon in degrees. It is negated because a positive
    /// rotation about x turns the camera downwards. A direction of 0 looks along positive z and 90
    /// along positive x.
    /// </summary>
    Color RenderSkyAt(float height, float direction)
    {
        camera.transform.rotation = Quaternion.Euler(-height, direction, 0f);
        RenderFrame();
        return ScreenColor();
    }

    /// <summary>
    /// The argument points from the ground towards the light and need not have a length of 1. For
    /// example, (1, 0.05, 0) is a sun about 2.9 degrees above the horizon, and (1, -0.2, 0) one
    /// about 11 degrees below it.
    /// </summary>
    [Fact]
    public void LowSunIsDimmedAndReddened()
    {
        SkyAtmosphere atmosphere = CreateAtmosphere();
        Color noon = atmosphere.GetTransmittanceAtGroundLevel(Vector3.up);
        Color evening = atmosphere.GetTransmittanceAtGroundLevel(new(1f, 0.05f, 0f));
        Color below = atmosphere.GetTransmittanceAtGroundLevel(new(1f, -0.2f, 0f));
        Assert.InRange(noon.g, 0.8f, 1f);
        Assert.True(evening.r > 2f * evening.g && evening.g > 2f * evening.b);
        Assert.InRange(below.r, 0f, 0.001f);
        // A direction of length zero counts as horizontal.
        Assert.Equal(atmosphere.GetTransmittanceAtGroundLevel(Vector3.right), atmosphere.GetTransmittanceAtGroundLevel(default));
        // From here on, a light below 5 degrees is treated as if it stood at 5 degrees. Even one
        // straight below gives the same result as the vector with a height of sin(5°). This
        // setting works without another AtmosphereSetup.
        atmosphere.TransmittanceMinLightElevationAngle.Override(5f);
        Assert.Equal(
            atmosphere.GetTransmittanceAtGroundLevel(new(0f, MathF.Sin(5f * Mathf.Deg2Rad), MathF.Cos(5f * Mathf.Deg2Rad))).g,
            atmosphere.GetTransmittanceAtGroundLevel(Vector3.down).g,
            0.0001f
        );
        Assert.Equal(Color.white, new SkyAtmosphere().GetTransmittanceAtGroundLevel(Vector3.up));

        SkyAtmosphere clearAtmosphere = CreateAtmosphere();
        clearAtmosphere.MieScatteringScale.Override(0f);
        clearAtmosphere.MieAbsorptionScale.Override(0f);
        // The Mie scales enter the result through values derived by AtmosphereSetup, so it has to
        // run again. Even in this clearer air, light from below must be blocked.
        clearAtmosphere.AtmosphereSetup();
        Assert.InRange(clearAtmosphere.GetTransmittanceAtGroundLevel(Vector3.down).r, 0f, 0.001f);
    }

    /// <summary>
    /// Each part of the layer is a line, height * linear term + constant term. Both reach 1 at the
    /// height of 25, and the upper one falls to 0 at 40, which gives a slope of -1/15 and a
    /// constant of 40/15.
    /// </summary>
    [Fact]
    public void AbsorptionLayerIsTentShaped()
    {
        SkyAtmosphere atmosphere = CreateAtmosphere();
        Assert.Equal(1f, 25f * atmosphere.AbsorptionDensity0LinearTerm + atmosphere.AbsorptionDensity0ConstantTerm, 0.0001f);
        Assert.Equal(1f, 25f * atmosphere.AbsorptionDensity1LinearTerm + atmosphere.AbsorptionDensity1ConstantTerm, 0.0001f);
        Assert.Equal(0f, 40f * atmosphere.AbsorptionDensity1LinearTerm + atmosphere.AbsorptionDensity1ConstantTerm, 0.0001f);
        // A tip value of 0 removes the layer. The terms must then be exactly 0, which also rules
        // out NaN from a division.
        atmosphere.TipValue.Override(0f);
        atmosphere.AtmosphereSetup();
        Assert.Equal(
            (0f, 0f, 0f),
            (
                atmosphere.AbsorptionDensity0LayerWidth,
                atmosphere.AbsorptionDensity0LinearTerm,
                atmosphere.AbsorptionDensity1ConstantTerm
            )
        );
    }

    /// <summary>
    /// The box is black and unlit, so blue in its pixel comes from the haze. Tripling the distance
    /// scale must more than double it, and a start depth of 0.06 lies behind the box and removes it
    /// completely.
    /// </summary>
    [Fact]
    public void HazeFollowsAerialPerspectiveSettings()
    {
        profile.Add<Haze>().density.Override(0.005f);
        atmosphere.AerialPerspectiveStartDepth.Override(0.001f);
        AddUnlitBox(new(0f, 0f, 50f), new(100f, 100f, 1f), Color.black);
        RenderFrame();
        float near = ScreenColor().b;
        atmosphere.AerialPespectiveViewDistanceScale.Override(3f);
        RenderFrame();
        Assert.True(near > 0f && ScreenColor().b > 2f * near, $"{near} {ScreenColor().b}");
        atmosphere.AerialPerspectiveStartDepth.Override(0.06f);
        RenderFrame();
        Assert.Equal(0f, ScreenColor().b);
    }

    /// <summary>When a script changes the time of day, the haze on distant objects follows immediately.</summary>
    [Fact]
    public void HazeFollowsSunImmediately()
    {
        profile.Add<Haze>().density.Override(1f);
        atmosphere.AerialPerspectiveStartDepth.Override(0.001f);
        AddUnlitBox(new(0f, 0f, 50f), new(100f, 100f, 1f), Color.black);
        RenderFrame();
        Color noon = ScreenColor();
        sun.transform.rotation = Quaternion.Euler(3f, 90f, 0f);
        RenderFrame();
        Color evening = ScreenColor();
        // Further frames must not change the image. If the haze were spread over several frames or
        // lagged behind the sun, the exact comparison below would fail.
        for (int i = 0; i < 6; i++)
            RenderFrame();
        Assert.True(noon.b > 1.5f * evening.b, $"{noon} {evening}");
        Assert.Equal(ScreenColor(), evening);
    }

    /// <summary>
    /// A portrait with separate lighting does not change the image of the scene, and the time of day of the scene does not affect
    /// the portrait.
    /// </summary>
    [Fact]
    public void CamerasUseDaytimeOfTheirVolumes()
    {
        // The bit for layer 7, which is the layer of the portrait volume below. Both numbers must
        // match, or the main camera would take its light from the portrait.
        const int PortraitLayer = 1 << 7;
        profile.Add<Haze>().density.Override(0.02f);
        atmosphere.AerialPerspectiveStartDepth.Override(0.001f);
        AddDaytime(profile, Color.red);
        AddBox(new(0f, 0f, 20f), new(100f, 100f, 1f), Color.white);
        camera.GetComponent<NimbraAdditionalCameraData>()!.volumeLayerMask = ~PortraitLayer;
        RenderFrame();
        // Taken before the second volume and camera exist, as the reference for an unchanged
        // scene.
        Color sceneColor = ScreenColor();

        Volume portraitVolume = new SceneObject("Stage").AddComponent<Volume>();
        portraitVolume.sceneObject.layer = 7;
        // The portrait camera has no mask that excludes the volume of the scene, so the higher
        // priority is what makes blue win over red for it.
        portraitVolume.priority = 1f;
        AddDaytime(portraitVolume.profile, Color.blue);
        Camera portraitCamera = AddCamera(default, Vector3.forward);
        portraitCamera.sceneObject.AddComponent<NimbraAdditionalCameraData>();
        RenderTexture portrait = portraitCamera.targetTexture = new(16, 16, 24, GraphicsFormat.R8G8B8A8_SRGB);
        // Several frames give the two cameras the chance to disturb each other through values kept
        // from one frame to the next.
        for (int i = 0; i < 6; i++)
            RenderFrame();
        Color portraitColor = PixelOf(portrait, 8, 8);
        Assert.Equal(sceneColor, ScreenColor());
        Assert.True(sceneColor.r > 2f * sceneColor.b && portraitColor.b > 2f * portraitColor.r, $"{sceneColor} {portraitColor}");
    }

    /// <summary>
    /// The light falls at 45 degrees away from the camera and onto the visible side of the wall.
    /// With a black sky color, the color of the sun decides the tint.
    /// </summary>
    static void AddDaytime(VolumeProfile profile, Color light)
    {
        profile.Add<SceneSetting>().isActive.Override(true);
        SceneDaytime daytime = profile.Add<SceneDaytime>();
        daytime.isActive.Override(true);
        daytime.sunColor.Override(light);
        daytime.sunDirection.Override(new(0f, -1f, 1f));
        daytime.skyColor.Override(Color.black);
    }

    [Fact]
    public void CameraBelowGroundIsMovedAboveIt()
    {
        camera.transform.position = new(0f, -3000f, 0f);
        RenderFrame();
        SkyAtmosphere activeAtmosphere = VolumeManager.stack.GetComponent<SkyAtmosphere>();
        // Floats of this size are 0.5 apart, so the tolerance of 1.5 covers three steps of
        // rounding.
        Assert.Equal(6360005f, activeAtmosphere.SkyPlanetCenterAndViewHeight.w, 1.5f);
        Assert.True(activeAtmosphere.SkyWorldCameraOrigin.y > 0f);
    }

    [Fact]
    public void SkyColorFollowsSunHeight()
    {
        Color noon = RenderSkyAt(60f, 0f);
        Assert.True(noon.b > 1.5f * noon.r && noon.b > 0.1f);
        sun.transform.rotation = Quaternion.Euler(2f, 90f, 0f);
        // The sun stands at 270 degrees and only 2 degrees high. The view at 250 is close to it
        // without facing it directly, and 90 is exactly opposite.
        Color nearSun = RenderSkyAt(4f, 250f);
        Color opposite = RenderSkyAt(4f, 90f);
        Assert.True(nearSun.r > 1.5f * nearSun.b && nearSun.r > opposite.r);
        sun.transform.rotation = Quaternion.Euler(-20f, 90f, 0f);
        Assert.InRange(RenderSkyAt(60f, 0f).b, 0f, 0.02f);
    }

    /// <summary>
    /// The camera looks level, so the horizon lies between the two middle rows of the image. A high
    /// and a low sun are tested.
    /// </summary>
    [Theory]
    [InlineData(50f)]
    [InlineData(3f)]
    public void HorizonHasNoSeam(float height)
    {
        sun.transform.rotation = Quaternion.Euler(height, 90f, 0f);
        RenderSkyAt(0f, 0f);
        Color above = ScreenColor(y: Height / 2);
        Color below = ScreenColor(y: Height / 2 - 1);
        // Two black pixels would also be equal, so this makes sure that there is a sky to compare.
        Assert.True(above.r > 0.01f);
        Assert.Equal(above.r, below.r, 0.03f);
        Assert.Equal(above.b, below.b, 0.03f);
    }

    /// <summary>Colors that were drawn into the table remain until the sun moves, so the table was not recalculated.</summary>
    [Fact]
    public void SkyTableIsRecalculatedOnlyAfterChange()
    {
        // The first frame creates and fills the table, so that its texture can be looked up
        // afterwards.
        RenderSkyAt(30f, 0f);
        NBRPRenderResourceManager resources = passes.Graph!.Resources;
        RenderTexture table = resources.GetRenderTexture(resources.GetHandle(RTNameConst.SkyViewLut, ResourceType.Texture))!;
        Run(commands =>
        {
            commands.SetRenderTarget(table);
            commands.ClearTargets(depth: false, color: true, new(0f, 2f, 0f));
        });
        // Only the camera has turned, so the green drawn above must still be visible. A
        // recalculated sky would contain blue.
        Color paintedColor = RenderSkyAt(40f, 10f);
        Assert.True(paintedColor.g > 0.1f && paintedColor.b == 0f);
        // A change from 40 to 41 degrees is enough to require a new table, which brings the blue
        // back.
        sun.transform.rotation = Quaternion.Euler(41f, 90f, 0f);
        Assert.True(RenderSkyAt(40f, 10f).b > 0.1f);
    }

    [Fact]
    public void SkyLightsObjects()
    {
        // Look at the side that faces away from the sun.
        AddBox(new(0f, 0f, 5f), Vector3.one * 3f, Color.white);
        sun.transform.rotation = Quaternion.Euler(30f, 180f, 0f);
        // Without an ambient probe, light on the shaded side has to come from the sky. It is
        // bluish by day and nearly gone when the sun is 20 degrees below the horizon.
        SceneLighting.ambientProbe = default;
        Color shadedColor = RenderSkyAt(0f, 0f);
        Assert.True(shadedColor.b > 1.1f * shadedColor.r && shadedColor.b > 0.02f);
        sun.transform.rotation = Quaternion.Euler(-20f, 180f, 0f);
        Assert.InRange(RenderSkyAt(0f, 0f).b, 0f, 0.01f);
    }

    /// <summary>The ambient light from the sky includes the height fog, also high above the ground.</summary>
    [Fact]
    public void AmbientLightIncludesHeightFog()
    {
        ExponentialHeightFog fog = profile.Add<ExponentialHeightFog>();
        fog.Enable.Override(true);
        fog.FogIntensity.Override(0.05f);
        fog.FogHeightFallOff.Override(0.001f);
        // The fog starts far behind the box, which is only 5 away, so it does not cover the box
        // itself. Red on the box must therefore come from the ambient light.
        fog.StartDistance.Override(100f);
        fog.SkyAtmophereContribution.Override(0f);
        fog.FogInscatteringColor.Override(Color.red);
        AddBox(new(0f, 100f, 5f), Vector3.one * 3f, Color.white);
        camera.transform.position = new(0f, 100f, 0f);
        sun.transform.rotation = Quaternion.Euler(30f, 180f, 0f);
        SceneLighting.ambientProbe = default;
        Color shadedColor = RenderSkyAt(0f, 0f);
        Assert.True(shadedColor.r > 0.1f && shadedColor.b < 0.1f * shadedColor.r, $"{shadedColor}");
    }

    /// <summary>If the effect is disabled, it adds no pass. The sky needs a directional light.</summary>
    [Fact]
    public void UnneededSkyPassesAreSkipped()
    {
        // Assigning the value is enough, because the constructor has already overridden this
        // parameter.
        atmosphere.Enable.value = false;
        RenderFrame();
        Assert.DoesNotContain("SkyAtmosphereLut", passes.Names);
        atmosphere.Enable.value = true;
        // Omits only the capture of the sky light, while the sky itself is still drawn.
        atmosphere.CaptureSkylight.Override(false);
        RenderFrame();
        Assert.Contains("Draw Atmosphere", passes.Names);
        Assert.DoesNotContain("Skylight Capture", passes.Names);
        sun.enabled = false;
        RenderFrame();
        Assert.DoesNotContain("Draw Atmosphere", passes.Names);
    }
}
