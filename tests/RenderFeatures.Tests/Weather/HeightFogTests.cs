/*
 * Renders small scenes with exponential height fog and checks pixels of the image, along with some
 * parameter functions of the render feature. The constructor runs before each test case, since
 * xUnit creates a new instance for it, so the cases start with the same pane near the camera on
 * the left, wall far away on the right and dense green fog. A test then overrides settings, calls
 * RenderFrame and reads ScreenColor, often at the columns Left and Right. Volumetric fog carries
 * results over from frame to frame, so some tests render many frames after a change before they
 * read the image again.
 */
using Engine;
using Engine.Rendering;
using NimbraRenderer;

namespace RenderFeaturesTests.Weather;

/// <summary>Tests exponential height fog and volumetric lighting.</summary>
public class HeightFogTests : EffectTest
{
    /// <summary>
    /// The pane covers this column and the wall covers the column at Right, so one image gives a
    /// near and a far sample.
    /// </summary>
    const int Left = Width / 4;
    const int Right = Width * 3 / 4;

    readonly ExponentialHeightFog fog;

    public HeightFogTests()
    {
        AddWallAndPane(400f);
        fog = profile.Add<ExponentialHeightFog>();
        fog.Enable.Override(true);
        fog.FogIntensity.Override(0.05f);
        fog.SecFogIntensity.Override(0.05f);
        fog.FogHeightFallOff.Override(0.001f);
        fog.SecFogHeightFallOff.Override(0.001f);
        // Pure green makes the red channel a measure of visibility: fog lowers the red of the wall
        // towards 0 and adds none of its own.
        fog.FogInscatteringColor.Override(new(0f, 1f, 0f));
    }

    /// <summary>
    /// Must be called before RenderFrame. The view distance of 60 reaches well past the boxes of
    /// AddLocalFog, which end at a depth of 12.
    /// </summary>
    void EnableVolumetricFog()
    {
        fog.VolumetricFog.Override(true);
        fog.ViewDistance.Override(60f);
    }

    /// <summary>Adds dense fog at a distance of 8 to 12 m from the camera, in the right half of the image.</summary>
    static LocalVolumetricFog AddLocalFog(float extinction)
    {
        LocalVolumetricFog box = new SceneObject("Fog").AddComponent<LocalVolumetricFog>();
        // With a width of 20, the center at x = 10 makes the box span x from 0 to 20, so its side
        // lies at the middle of the image. The depth of 4 around z = 10 gives the range from 8 to
        // 12.
        box.transform.position = new(10f, 0f, 10f);
        box.parameters = new(Color.white, extinction) { size = new(20f, 20f, 4f) };
        return box;
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void FogHidesOnlyDistantObjects(bool isVolumetric)
    {
        // Without ambient light, the fog gets no red from the surroundings that could spoil the
        // limit of 0.1 below.
        SceneLighting.ambientProbe = default;
        fog.VolumetricFog.Override(isVolumetric);
        RenderFrame();
        Color farColor = ScreenColor(x: Right);
        Color nearColor = ScreenColor(x: Left);
        Assert.True(farColor.g > 0.5f && farColor.r < 0.1f, $"{farColor}");
        Assert.True(nearColor.r > 0.9f && nearColor.g < 0.05f, $"{nearColor}");
    }

    /// <summary>Text, images, smoke and glass are covered by fog like opaque objects.</summary>
    [Theory]
    [InlineData("UI/Default")]
    [InlineData("Sprites/Default")]
    [InlineData("Objects/Transparent")]
    public void FogCoversTransparentObjects(string shader)
    {
        SceneLighting.ambientProbe = default;
        AddSun(20f, 0f);
        SceneObject square = AddUnlitBox(new(100f, 0f, 200f), new(150f, 150f, 1f), Color.white);
        Material material = new(Shader.Find(shader)!);
        material.SetTexture("_MainTex", Texture2D.whiteTexture);
        square.GetComponent<Renderer>()!.sharedMaterial = material;
        // Black fog can only darken the square, so the drop in red shows how much of it is
        // covered. A shader that ignored fog would give the same brightness in both frames.
        fog.FogInscatteringColor.Override(Color.black);
        fog.Enable.Override(false);
        RenderFrame();
        float clearBrightness = ScreenColor(x: Right).r;
        fog.Enable.Override(true);
        RenderFrame();
        float foggyBrightness = ScreenColor(x: Right).r;
        Assert.True(clearBrightness > 0.5f && foggyBrightness < 0.3f * clearBrightness, $"{clearBrightness} {foggyBrightness}");
    }

    [Fact]
    public void HighAreasHaveNoFog()
    {
        // The steep falloff thins the fog out so quickly with height that a horizontal view stays
        // clear, although the density is unchanged.
        fog.FogHeight.Override(-100f);
        fog.FogHeightFallOff.Override(2f);
        fog.SecFogHeightFallOff.Override(2f);
        RenderFrame();
        Assert.True(ScreenColor(x: Right).r > 0.95f);
        // The camera above the fog sees it below.
        camera.transform.rotation = Quaternion.Euler(40f, 0f, 0f);
        RenderFrame();
        Assert.True(ScreenColor(x: Right).r < 0.1f);
    }

    /// <summary>Infinite densities are clamped to the valid range. A density of 0 draws no fog.</summary>
    [Theory]
    [InlineData(float.PositiveInfinity, true)]
    [InlineData(float.NegativeInfinity, false)]
    [InlineData(0f, false)]
    public void DensityIsClampedToValidRange(float density, bool isVisible)
    {
        // The second fog layer is switched off, because its density of 0.05 would otherwise keep
        // the fog visible in the cases that expect none.
        fog.SecFogIntensity.Override(0f);
        fog.FogIntensity.Override(density);
        RenderFrame();
        // Checks the list of passes as well as the image: without density the pass must be skipped
        // entirely, not just draw something invisible.
        Assert.Equal(isVisible, passes.Names.Contains("ExponentialHeightFog"));
        Assert.Equal(isVisible, ScreenColor(x: Right).r < 0.5f);
        // Even infinite density must leave the near pane visible, which holds only if the value is
        // clamped to a moderate maximum.
        Assert.True(ScreenColor(x: Left).r > 0.9f);
    }

    [Fact]
    public void HigherPriorityVolumeDisablesFog()
    {
        // Both volumes override Enable, so priority alone decides which value wins. Moving the
        // second volume from 1 to -1 puts it below the fixture's volume, and the fog returns
        // without any other change.
        Volume other = new SceneObject("Other").AddComponent<Volume>();
        other.priority = 1f;
        ExponentialHeightFog disabledFog = other.profile.Add<ExponentialHeightFog>();
        disabledFog.Enable.Override(false);
        RenderFrame();
        Assert.DoesNotContain("ExponentialHeightFog", passes.Names);
        Assert.True(ScreenColor(x: Right).r > 0.95f);
        other.priority = -1f;
        RenderFrame();
        Assert.True(ScreenColor(x: Right).r < 0.1f);
    }

    /// <summary>
    /// The intensity of 0.02 and the falloff of 0.2 are scaled by 1/1000, and heights by 100. At
    /// height 50 the density is 0.00002 * 2^(-0.0002 * 5000) = 0.00001. Height 100000 would become
    /// 10000000 but is limited to 65536, which divides the density by 2^13.1, or about 8830.
    /// </summary>
    [Theory]
    [InlineData(0f, 0.00002f, 0f)]
    [InlineData(50f, 0.00001f, 5000f)]
    [InlineData(100000f, 0.00002f / 8832f, 65536f)]
    public void FogDensityDependsOnCameraHeight(float height, float density, float expectedHeight)
    {
        fog.FogIntensity.Override(0.02f);
        fog.FogHeightFallOff.Override(0.2f);
        fog.SecFogIntensity.Override(0f);
        fog.SecFogHeight.Override(7f);
        RenderFrame();
        // The new feature instance is given only the height, so the fog settings have to come from
        // shared state that the frame rendered before has updated.
        new RenderFeatureExponentialHeightFog().ComputeFogParams(height, out Vector4 p1, out Vector4 p2, out Vector4 p3);
        // Compares the ratio with 1, which makes the tolerance a relative 1 %. An absolute
        // tolerance would accept anything for the third case, where the density is about
        // 0.000000002.
        Assert.Equal(1f, p1.x / density, 0.01f);
        Assert.Equal((0f, 700f), (p2.x, p2.w));
        Assert.Equal(expectedHeight, p3.z);
    }

    [Fact]
    public void GridCellsGrowWithDistance()
    {
        // Cells of 4 pixels give 1920 / 4 = 480 and 1080 / 4 = 270. A width of 10000 would need
        // 2500 such cells, so the cell size rises to 5 pixels and the grid gets 2000 columns.
        Assert.Equal(
            new(480, 270, 128),
            RenderFeatureExponentialHeightFog.GetVolumetricFogGridSize(new(1920, 1080), out int pixels)
        );
        Assert.Equal(4, pixels);
        Assert.Equal(2000, RenderFeatureExponentialHeightFog.GetVolumetricFogGridSize(new(10000, 100), out pixels).x);
        Assert.Equal(5, pixels);
        // The slice of a depth is log2(depth * x + y) * z. Slice 0 lies at 0.395, slightly beyond
        // the near distance of 0.3, and the last of the 128 slices at the far distance of 10.
        Vector3 z = RenderFeatureExponentialHeightFog.GetVolumetricFogGridZParams(0.3f, 10f, 128);
        Assert.Equal(0f, MathF.Log2(0.395f * z.x + z.y) * z.z, 0.001f);
        Assert.Equal(127f, MathF.Log2(10f * z.x + z.y) * z.z, 0.001f);
        // The components are the digits of the frame index mirrored at the point in bases 2, 3 and
        // 5. The index wraps, so 1024 acts as 0, and 1027 acts as 3: 0.11 in base 2 is 0.75, 0.01
        // in base 3 is 1/9 and 0.3 in base 5 is 0.6.
        Assert.Equal(default, RenderFeatureExponentialHeightFog.VolumetricFogTemporalRandom(1024));
        Assert.Equal(new(0.75f, 1f / 9f, 0.6f, 0f), RenderFeatureExponentialHeightFog.VolumetricFogTemporalRandom(1027));
    }

    [Theory]
    [InlineData(2f)]
    [InlineData(float.PositiveInfinity)]
    public void LocalFogHidesObjectsBehind(float extinction)
    {
        EnableVolumetricFog();
        // The global fog must stay above 0, since a density of 0 skips the pass, but it is too
        // thin here to hide the wall by itself.
        fog.FogIntensity.Override(0.0001f);
        fog.SecFogIntensity.Override(0f);
        SceneLighting.ambientProbe = default;
        LocalVolumetricFog box = AddLocalFog(extinction);
        // The pane on the left is in front of the fog box, and the wall on the right is behind it.
        RenderFrame();
        Assert.True(ScreenColor(x: Right).r < 0.1f);
        Assert.True(ScreenColor(x: Left).r > 0.9f);
        box.enabled = false;
        // Fog from earlier frames fades only gradually out of the reused result, so the wall needs
        // many frames to become clear again.
        for (int i = 0; i < 60; i++)
            RenderFrame();
        Assert.True(ScreenColor(x: Right).r > 0.9f);
    }

    /// <summary>
    /// The edge of a fog box must not flicker, although each frame samples the cells there at different positions.
    /// </summary>
    [Fact]
    public void LocalFogEdgeIsStable()
    {
        EnableVolumetricFog();
        fog.FogIntensity.Override(0.0001f);
        fog.SecFogIntensity.Override(0f);
        LocalVolumetricFog box = AddLocalFog(extinction: 5f);
        (box.parameters.albedo, box.parameters.border) = (Color.black, 0f);
        // The tilt makes the hard edge cut diagonally through the grid cells, where a changing
        // sample position matters most.
        box.transform.eulerAngles = new(0f, 0f, 20f);
        float[]? previous = null;
        float maxChange = 0f;
        for (int i = 0; i < 60; i++)
        {
            RenderFrame();
            float[] current = [.. PixelsOf(Device.Screen).Select(static pixel => pixel.g)];
            // The first frames are left out while the accumulated result settles. From index 41
            // on, the largest change of any pixel between neighboring frames counts, and previous
            // is set by then.
            if (i > 40)
                maxChange = MathF.Max(maxChange, current.Zip(previous!, static (a, b) => MathF.Abs(a - b)).Max());
            previous = current;
        }
        Assert.InRange(maxChange, 0f, 0.2f);
    }

    /// <summary>The start distance of the fog must also apply to the volumetric fog near the camera.</summary>
    [Fact]
    public void VolumetricFogStartsAtStartDistance()
    {
        EnableVolumetricFog();
        AddSun(40f, 0f);
        // If the volumetric part ignored this distance, the dense fog would hide the wall as it
        // does in the other tests.
        fog.StartDistance.Override(500f);
        RenderFrame();
        Assert.True(ScreenColor(x: Right).r > 0.95f, $"{ScreenColor(x: Right)}");
    }

    [Fact]
    public void OrthographicCameraShowsVolumetricFog()
    {
        EnableVolumetricFog();
        (camera.orthographic, camera.orthographicSize) = (true, 3f);
        RenderFrame();
        Color farColor = ScreenColor(x: Right);
        Assert.True(farColor.g > 0.5f && farColor.r < 0.1f, $"{farColor}");
    }

    /// <summary>Each frame reuses the result of the previous one, but must not keep NaN values.</summary>
    [Fact]
    public void NaNColorDoesNotPersist()
    {
        EnableVolumetricFog();
        AddSun(40f, 0f);
        fog.FogInscatteringColor.Override(Color.black);
        RenderFrame();
        float initialBrightness = ScreenColor(x: Right).r;
        // One frame is rendered with NaN and the next with a valid color. A NaN kept in the reused
        // result would reach the last assertion, which fails for NaN whatever the tolerance.
        fog.Albedo = new(new(float.NaN, 1f, 1f), true);
        RenderFrame();
        fog.Albedo.Override(Color.white);
        RenderFrame();
        Assert.Equal(initialBrightness, ScreenColor(x: Right).r, 0.1f);
    }

    /// <summary>Fog near a light is lit more strongly than fog farther away.</summary>
    [Fact]
    public void LightsIlluminateFog()
    {
        EnableVolumetricFog();
        SceneLighting.ambientProbe = default;
        // With black inscattering, no ambient light and no sun added here, the blue in the fog has
        // to come from the light.
        fog.FogInscatteringColor.Override(Color.black);
        Light light = new SceneObject("Light").AddComponent<Light>();
        (light.transform.position, light.range, light.intensity, light.color) = (new(3f, 0f, 12f), 8f, 30f, Color.blue);
        AddLocalFog(0.3f);
        RenderFrame();
        Color nearColor = ScreenColor(x: Width / 2 + 30);
        Color farColor = ScreenColor(x: Width - 8);
        Assert.True(nearColor.b > 2f * nearColor.r && nearColor.b > farColor.b, $"{nearColor} {farColor}");
    }

    /// <summary>A configuration can omit the compute shader that assigns lights to the grid.</summary>
    [Fact]
    public void VolumetricFogWorksWithoutLightGrid()
    {
        EnableVolumetricFog();
        // Single also ensures that the configuration contains exactly one such feature, so the
        // test cannot pass without having removed a shader.
        config.m_RendererFeatures.OfType<RenderFeatureComputeLightGrid>().Single().m_Shader = null;
        RenderFrame();
        Assert.True(ScreenColor(x: Right).r < 0.1f);
    }

    /// <summary>An object between the sun and the fog casts a shadow into the fog.</summary>
    [Fact]
    public void ObjectsCastShadowsIntoFog()
    {
        EnableVolumetricFog();
        SceneLighting.ambientProbe = default;
        fog.FogInscatteringColor.Override(Color.black);
        AddSun(90f, 0f);
        AddLocalFog(0.5f);
        RenderFrame();
        float litBrightness = ScreenColor(x: Right).g;
        // The sun shines straight down, and this plate at height 30 spans 60 by 60 units, so it
        // shades the whole fog box below. The loop then gives the lit fog of the earlier frames
        // time to fade.
        AddBox(new(10f, 30f, 10f), new(60f, 1f, 60f), Color.white);
        for (int i = 0; i < 40; i++)
            RenderFrame();
        Assert.True(ScreenColor(x: Right).g < 0.5f * litBrightness, $"{litBrightness} {ScreenColor(x: Right)}");
    }

    /// <summary>The small cubemap of the sky, which lights objects, is rendered once and then reused.</summary>
    [Fact]
    public void FirstSkyCaptureIncludesFog()
    {
        AddSun(40f, 10f);
        SkyAtmosphere atmosphere = profile.Add<SkyAtmosphere>();
        atmosphere.Enable.Override(true);
        atmosphere.SkyLuminanceFactor.Override(new(0.2f, 0.2f, 0.2f));
        fog.FogInscatteringColor.Override(Color.black);
        AddBox(new(3f, 0f, 6f), Vector3.one * 4f, new(0.15f, 0.15f, 0.15f));
        RenderFrame();
        Color firstColor = ScreenColor(x: Right);
        // The change is too small to be seen directly but makes the settings differ from those of
        // the first frame. Equal colors, within about one step of an 8-bit channel, show that the
        // box was already lit by a foggy sky before.
        fog.FogIntensity.Override(0.0499f);
        RenderFrame();
        Assert.Equal(ScreenColor(x: Right).b, firstColor.b, 0.004f);
    }

    [Fact]
    public void SkyLightIncludesFogColor()
    {
        AddSun(40f, 90f);
        SkyAtmosphere atmosphere = profile.Add<SkyAtmosphere>();
        atmosphere.Enable.Override(true);
        AddBox(new(2f, 0f, 4f), Vector3.one * 2f, Color.white);
        fog.Enable.Override(false);
        RenderFrame();
        Color initialColor = ScreenColor(x: Right);
        fog.Enable.Override(true);
        RenderFrame();
        Color finalColor = ScreenColor(x: Right);
        // Dividing green by red cancels overall brightness, so only a shift of the sky light
        // towards the green of the fog counts, by at least 20 %.
        Assert.True(finalColor.g / finalColor.r > 1.2f * initialColor.g / initialColor.r, $"{initialColor} {finalColor}");
    }

    /// <summary>
    /// If one volume limits the distance of the fog and another does not, the limit decreases gradually with the weight.
    /// </summary>
    [Theory]
    [InlineData(0.1f, 5000f)]
    [InlineData(1f, 500f)]
    public void CutOffDistanceBlendsByWeight(float weight, float expected)
    {
        // The reciprocals of the distances are blended, with no limit counting as 0: a weight of
        // 0.1 gives 0.1 / 500 = 1 / 5000.
        Volume other = new SceneObject("Other").AddComponent<Volume>();
        (other.priority, other.weight) = (1f, weight);
        other.profile.Add<ExponentialHeightFog>().FogCutOffDistance.Override(500f);
        RenderFrame();
        Assert.Equal(expected, VolumeManager.stack.GetComponent<ExponentialHeightFog>().FogCutOffDistance.value, 0.1f);
    }

    /// <summary>A small weight of a volume that changes the fog has a small effect.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void SkyFogFadesWithVolumeWeight(bool becomesVolumetric)
    {
        AddSun(30f, 0f);
        profile.Add<SkyAtmosphere>().Enable.Override(true);
        camera.clearFlags = CameraClearFlags.Skybox;
        // Turns away from the wall and pane, so that the sampled pixel shows the sky.
        camera.transform.forward = Vector3.back;
        Volume other = new SceneObject("Other").AddComponent<Volume>();
        other.priority = 1f;
        ExponentialHeightFog otherFog = other.profile.Add<ExponentialHeightFog>();
        otherFog.Enable.Override(true);
        if (becomesVolumetric)
            otherFog.VolumetricFog.Override(true);
        else
            otherFog.FogCutOffDistance.Override(9000f);
        // Several frames are rendered for each weight, so that the result reused from the previous
        // weight has time to fade.
        Color RenderSky(float weight)
        {
            other.weight = weight;
            for (int i = 0; i < 4; i++)
                RenderFrame();
            return ScreenColor();
        }
        Color initialColor = RenderSky(0f);
        // Full weight must change the sky clearly, or the next check would prove nothing. A
        // setting that took full effect at any weight would then fail at 0.01.
        Assert.NotEqual(initialColor.r, RenderSky(1f).r, 0.1f);
        Assert.Equal(initialColor.r, RenderSky(0.01f).r, 0.03f);
    }
}
