/*
 * Places simple boxes in front of the camera, renders frames and compares a few pixels with and
 * without an effect. Most tests first measure the image without the effect, then write settings
 * into the volume profile and render again, because pixels change only with RenderFrame. Local
 * functions bundle one setting, one frame and one measurement where a test needs several of them.
 * The sharpening test for dots runs a shader pass directly on a tiny texture, and the last test
 * mainly calls the calculations of the effects without rendering.
 */
using Engine;
using Engine.Rendering;
using NimbraRenderer;

namespace RenderFeaturesTests.PostEffects;

/// <summary>Tests the results of single effects, and the values that are calculated from their settings.</summary>
public class PostEffectTests : EffectTest
{
    [Theory]
    [InlineData(BloomMode.Bloom)]
    [InlineData(BloomMode.DualKawaseBloom)]
    [InlineData(BloomMode.EnhancedBloom)]
    public void BloomSpreadsBrightLight(BloomMode mode)
    {
        // The color is eight times as bright as white, which gives the bloom enough light to
        // spread beyond the box.
        AddUnlitBox(new(0f, 0f, 10f), Vector3.one, Color.white * 8f);
        RenderFrame();
        // Exactly black without bloom, so the light found here later comes from the effect alone.
        Assert.Equal(0f, ScreenColor(Width / 2 + 20).g);
        Bloom bloom = profile.Add<Bloom>();
        bloom.intensity.Override(0.2f);
        bloom.mode.Override(mode);
        RenderFrame();
        Assert.InRange(ScreenColor(Width / 2 + 20).g, 0.0005f, 0.9f);
        // Pixel centers lie at half positions. With an even width, the pixels at +20 and -21 are
        // 20.5 to the right and left of the center, so a shifted bloom makes them differ.
        Assert.Equal(ScreenColor(Width / 2 + 20).g, ScreenColor(Width / 2 - 21).g, 0.02f);
    }

    [Theory]
    [InlineData(BloomMode.Bloom)]
    [InlineData(BloomMode.DualKawaseBloom)]
    public void ScatterWidensBloom(BloomMode mode)
    {
        AddUnlitBox(new(0f, 0f, 10f), Vector3.one, Color.white * 8f);
        Bloom bloom = profile.Add<Bloom>();
        bloom.intensity.Override(0.2f);
        bloom.mode.Override(mode);
        // Divides the brightness far from the light by that close to it. The ratio rises when the
        // bloom gets wider, but not when it merely gets brighter.
        float BloomWidth(float scatter)
        {
            bloom.scatter.Override(scatter);
            RenderFrame();
            return ScreenColor(Width / 2 + 40).g / ScreenColor(Width / 2 + 14).g;
        }
        float narrow = BloomWidth(0.4f);
        float medium = BloomWidth(0.7f);
        // The message is built even if the test succeeds, so BloomWidth(1f) renders another frame
        // there.
        Assert.True(narrow < medium && medium < BloomWidth(1f), $"{narrow} {medium} {BloomWidth(1f)}");
    }

    /// <summary>A small light of any brightness is clamped to white before it is blurred.</summary>
    [Fact]
    public void BlurClampsVeryBrightLight()
    {
        // Spread evenly over 50 pixels, light of 100 would still give 2 per pixel, while light
        // clamped to 1 gives 0.02. The upper limit of 0.9 tells the two apart.
        AddUnlitBox(new(0f, 0f, 10f), Vector3.one * 0.5f, Color.white * 100f);
        profile.Add<DualKawaseBlur>().Enable.Override(true);
        RenderFrame();
        Assert.InRange(ScreenColor().g, 0.01f, 0.9f);
    }

    /// <summary>
    /// Changes near both ends of the volume's weight must be small, so that the blur neither starts nor ends abruptly.
    /// </summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void BlurFadesWithVolumeWeight(bool isWide)
    {
        // The box is much taller than the view, so its left and right edges cross the image as
        // vertical lines.
        AddUnlitBox(new(0f, 0f, 10f), new(4f, 100f, 1f), Color.white);
        RenderFrame();
        // Searches to the right from the center for the first dark pixel. First throws if the box
        // fills the whole right half.
        int edge = Enumerable.Range(Width / 2, Width / 2).First(x => ScreenColor(x).g < 0.5f);
        if (isWide)
        {
            profile.Add<DualKawaseBlur>().Enable.Override(true);
            // Get returns the component that was just added, so both settings belong to the same
            // blur.
            profile.Get<DualKawaseBlur>()!.blurPasses.Override(6);
        }
        else
        {
            profile.Add<GaussianBlur>().EnableParameter.Override(true);
            profile.Get<GaussianBlur>()!.DownSampleNum.Override(0);
        }
        // Sets the weight of the whole volume, renders, and reads a pixel five columns beyond the
        // first dark one. It is black without blur, so its brightness measures how far the blur
        // reaches.
        float BrightnessNextToEdge(float weight)
        {
            SceneObject.Find("Volume")!.GetComponent<Volume>()!.weight = weight;
            RenderFrame();
            return ScreenColor(edge + 5).g;
        }
        // The blur must be visible at full weight, otherwise the two comparisons below would
        // succeed with no blur at all.
        Assert.InRange(BrightnessNextToEdge(1f), 0.1f, 0.9f);
        Assert.Equal(BrightnessNextToEdge(1f), BrightnessNextToEdge(0.98f), 0.03f);
        // A blur that starts at a fixed minimum width would already brighten this pixel at a
        // weight of 0.02.
        Assert.Equal(0f, BrightnessNextToEdge(0.02f), 0.03f);
    }

    /// <summary>Sharpening of any strength changes only the edges.</summary>
    [Theory]
    [InlineData(SharpeningMode.Simple)]
    [InlineData(SharpeningMode.RCAS)]
    public void SharpeningKeepsFlatSurfaces(SharpeningMode mode)
    {
        camera.backgroundColor = new(0.5f, 0.6f, 0.8f);
        Sharpening sharpening = profile.Add<Sharpening>();
        sharpening.mode.value = mode;
        // Both strengths are changed together, so the same steps serve both modes.
        sharpening.intensity.value = sharpening.RCASIntensity.value = 0f;
        RenderFrame();
        Color initialColor = ScreenColor();
        sharpening.intensity.value = sharpening.RCASIntensity.value = 100f;
        RenderFrame();
        // On a plain background a pixel equals its neighbors, so there is no difference for even a
        // strength of 100 to amplify.
        Assert.Equal(initialColor.r, ScreenColor().r, 0.01f);
        Assert.Equal(initialColor.b, ScreenColor().b, 0.01f);
    }

    /// <summary>
    /// In front of a bright sky, a pixel that is slightly brighter or darker than its neighbors must not become a dot.
    /// </summary>
    [Theory]
    [InlineData(9f, 15f)]
    [InlineData(1f, 0.7f)]
    public void SharpeningCreatesNoDots(float surroundingLight, float centerLight)
    {
        // Floating-point pixels keep values above 1, such as 9 and 15, and point filtering keeps
        // neighbors from being mixed when they are sampled.
        var texture = new Texture2D(3, 3, GraphicsFormat.R32G32B32A32_SFloat) { filterMode = FilterMode.Point };
        // Of the nine pixels, index 4 is the one in the middle, at column 1 and row 1.
        texture.SetPixels([.. Enumerable.Range(0, 9).Select(i => Color.white * (i == 4 ? centerLight : surroundingLight))]);
        texture.Apply();
        Material sharpening = new(Shader.Find("PostEffects/Enlarging")!);
        sharpening.SetTexture("EASUTexture", texture);
        sharpening.SetFloat("u_FsrRCASLimit", 0.1875f);
        var result = new RenderTexture(3, 3, 0, GraphicsFormat.R32G32B32A32_SFloat);
        // The last argument selects pass 1 of the shader, so the sharpening runs alone, without a
        // camera or a volume.
        Graphics.Blit(texture, result, sharpening, 1);
        // The center may move toward its neighbors but not away from them. For 9 and 15 the
        // allowed range is 8.91 to 15.15, and for 1 and 0.7 it is 0.693 to 1.01.
        Assert.InRange(
            PixelOf(result, 1, 1).g,
            0.99f * MathF.Min(surroundingLight, centerLight),
            1.01f * MathF.Max(surroundingLight, centerLight)
        );
    }

    /// <summary>
    /// Effects must keep a transparent background, for example that of a character that is rendered into a texture and shown over
    /// other content.
    /// </summary>
    [Fact]
    public void TransparentBackgroundIsKept()
    {
        // The format has an alpha channel, which the checks below read.
        var texture = new RenderTexture(Width, Height, 24, GraphicsFormat.R8G8B8A8_SRGB);
        camera.targetTexture = texture;
        camera.backgroundColor = Color.clear;
        config.m_RendererFeatures.OfType<DRenderFeatureUberPostEffect>().Single().use_alpha = true;
        profile.Add<TAA>().EnableParameter.Override(true);
        profile.Add<DepthOfField>().mode.Override(DepthOfFieldMode.Bokeh);
        AddUnlitBox(new(0f, 0f, 10f), Vector3.one, Color.white);
        // Temporal antialiasing mixes in earlier frames, so alpha is checked only after several of
        // them.
        for (int frame = 0; frame < 4; frame++)
            RenderFrame();
        Assert.Equal(1f, PixelOf(texture, Width / 2, Height / 2).a);
        Assert.Equal(0f, PixelOf(texture, 10, 10).a);
        profile.Add<DualKawaseBlur>().Enable.Override(true);
        RenderFrame();
        // The blur mixes the box with its transparent surroundings, so alpha in the middle may
        // drop below 1 but must not vanish.
        Assert.InRange(PixelOf(texture, Width / 2, Height / 2).a, 0.1f, 1f);
        Assert.Equal(0f, PixelOf(texture, 1, 1).a, 0.1f);
        // Detaches the texture, so that the camera no longer renders into it after the test.
        camera.targetTexture = null;
    }

    /// <summary>A rotating camera blurs edges, but movement while the camera was disabled does not count.</summary>
    [Fact]
    public void MotionBlurRequiresCameraMovement()
    {
        profile.Add<MotionBlur>().intensity.Override(1f);
        AddUnlitBox(new(0f, 0f, 10f), new(4f, 100f, 1f), Color.white);
        // Gives the camera a first frame, whose rotation could wrongly serve as the starting point
        // once the camera is enabled again.
        RenderFrame();
        camera.enabled = false;
        RenderFrame();
        // The turn happens while the camera is off. The first frame after enabling it must
        // therefore have sharp edges, with no gray pixels.
        camera.transform.eulerAngles = new(0f, 5f, 0f);
        camera.enabled = true;
        RenderFrame();
        Assert.Equal(0, CountGrayPixels());
        // The same turn of 5 degrees, now between two frames of an enabled camera, must blur the
        // edges.
        camera.transform.eulerAngles = default;
        RenderFrame();
        Assert.InRange(CountGrayPixels(), 8, 40);
        // Changes of the projection do not blur either, as when a player resizes the window.
        foreach (
            Action change in (Action[])
                [() => camera.aspect *= 3f, () => camera.orthographic = true, () => camera.orthographic = false]
        )
        {
            // A frame without any change comes first, so that the turn or the previous change
            // cannot blur the frame that is checked.
            RenderFrame();
            change();
            RenderFrame();
            Assert.Equal(0, CountGrayPixels());
        }

        // Box and background are pure white and black, so intermediate values in this row of
        // pixels come only from blurred edges.
        static int CountGrayPixels() => Enumerable.Range(0, Width).Count(static x => ScreenColor(x).g is > 0.01f and < 0.99f);
    }

    /// <summary>Tests that a corner between two walls is darker than the walls next to it.</summary>
    /// <param name="requestsNormals">Whether the effect requests a normal buffer, which does not exist here.</param>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void AmbientOcclusionDarkensCorners(bool requestsNormals)
    {
        config.m_RendererFeatures.OfType<RenderFeatureGTAO>().Single().m_useNormalBuffer = requestsNormals;
        // The floor's top is at y = 0 and the wall's front at z = 8, so the camera looks straight
        // at the line where they meet. Three pixels below the center is floor right next to the
        // corner.
        camera.transform.position = new(3f, 3f, 0f);
        camera.transform.LookAt(new(0f, 0f, 8f));
        AddUnlitBox(new(0f, -0.5f, 6f), new(30f, 1f, 30f), Color.gray);
        AddUnlitBox(new(0f, 5f, 8.5f), new(30f, 10f, 1f), Color.gray);
        RenderFrame();
        float initialBrightness = ScreenColor(Width / 2, Height / 2 - 3).g;
        GTAO occlusion = profile.Add<GTAO>();
        occlusion.Enable.Override(true);
        occlusion.Intensity.Override(1f);
        RenderFrame();
        float cornerBrightness = ScreenColor(Width / 2, Height / 2 - 3).g;
        Assert.True(
            cornerBrightness < initialBrightness * 0.85f,
            $"The corner has the brightness {cornerBrightness}, and {initialBrightness} without the effect."
        );
        // Row 8 is near the lower edge of the image, far from the wall, where the floor must keep
        // its brightness within 10%.
        Assert.Equal(initialBrightness, ScreenColor(Width / 2, 8).g, initialBrightness * 0.1f);
        // Flat surfaces do not change, up to the edge of the image.
        Assert.All(
            Enumerable.Range(20, 40),
            y => Assert.Equal(initialBrightness, ScreenColor(1, y).g, initialBrightness * 0.02f)
        );
    }

    /// <summary>
    /// Ambient occlusion affects only ambient light. Fog in front of a corner and sunlight keep their brightness.
    /// </summary>
    [Theory]
    [InlineData("fog")]
    [InlineData("sun")]
    public void AmbientOcclusionAffectsOnlyAmbientLight(string lightSource)
    {
        camera.transform.position = new(3f, 3f, 0f);
        camera.transform.LookAt(new(0f, 0f, 8f));
        AddBox(new(0f, -0.5f, 6f), new(30f, 1f, 30f), Color.gray);
        AddBox(new(0f, 5f, 8.5f), new(30f, 10f, 1f), Color.gray);
        // Only the constant coefficient of each color channel is set, so the ambient light is
        // equal from all directions.
        SceneLighting.ambientProbe = new()
        {
            [0, 0] = 0.3f,
            [1, 0] = 0.3f,
            [2, 0] = 0.3f,
        };
        GTAO occlusion = profile.Add<GTAO>();
        occlusion.Intensity.Override(1f);
        // Returns the brightness with occlusion divided by that without it: 1 means no effect, 0.8
        // means 20% darker. It renders both frames itself, so it can be repeated after the light
        // has changed.
        float CornerBrightnessRatio()
        {
            occlusion.Enable.Override(false);
            RenderFrame();
            float initialBrightness = ScreenColor(Width / 2, Height / 2 - 3).g;
            occlusion.Enable.Override(true);
            RenderFrame();
            return ScreenColor(Width / 2, Height / 2 - 3).g / initialBrightness;
        }
        // Must be measured before the sun or the fog is added, while ambient light is the only
        // light on the boxes.
        float ambientRatio = CornerBrightnessRatio();
        if (lightSource == "sun")
            AddSun(50f, 0f);
        else
        {
            profile.Add<SceneSetting>().isActive.value = true;
            SceneWeather weather = profile.Add<SceneWeather>();
            weather.isActive.value = true;
            weather.fogColor.Override(Color.white);
            weather.fogDepthStart.Override(0f);
            weather.fogDepthDensity.Override(0.3f);
            weather.fogHeightDensity.Override(0.001f);
        }
        float totalRatio = CornerBrightnessRatio();
        // With an ambient ratio of 0.8, occlusion removes 20%. The added light must more than
        // halve that, so the total ratio has to exceed 0.9. The first condition ensures that there
        // is an effect to compare with.
        Assert.True(ambientRatio < 0.9f && 1f - totalRatio < 0.5f * (1f - ambientRatio), $"{ambientRatio} {totalRatio}");
    }

    /// <summary>
    /// Ambient occlusion and depth of field do not support orthographic cameras and must not change their images.
    /// </summary>
    [Fact]
    public void OrthographicImageHasNoOcclusionAndFocusBlur()
    {
        camera.orthographic = true;
        camera.orthographicSize = 5f;
        AddUnlitBox(new(0f, 0f, 30f), new(30f, 30f, 1f), Color.gray);
        // Reaches from z = 10 to the gray wall at z = 30, so there are corners for occlusion and a
        // large range of depths for focus blur.
        AddUnlitBox(new(0f, 0f, 20f), new(2f, 2f, 20f), Color.white);
        Color[] ReadColors()
        {
            RenderFrame();
            return [ScreenColor(), ScreenColor(Width / 2 + 24), ScreenColor(20, 20)];
        }
        Color[] initialPixels = ReadColors();
        profile.Add<GTAO>().Enable.Override(true);
        profile.Add<DepthOfField>().mode.Override(DepthOfFieldMode.Bokeh);
        // Compared without tolerance, because both effects must leave the image untouched.
        Assert.Equal(initialPixels, ReadColors());
    }

    /// <summary>A small light is a point in focus and a disc out of focus.</summary>
    [Fact]
    public void LightOutOfFocusIsBlurred()
    {
        AddUnlitBox(new(0f, 0f, 40f), Vector3.one * 1.2f, Color.white * 4f);
        RenderFrame();
        // This pixel is outside the sharp image of the light, so brightness here later shows a
        // widened disc.
        Assert.Equal(0f, ScreenColor(Width / 2 + 6).g);
        // The focus is at 4 m and the light at 40 m, far behind it.
        DepthOfField depthOfField = AddDepthOfField(focalLength: 200f);
        RenderFrame();
        Assert.True(ScreenColor(Width / 2 + 6).g > 0.01f);
        // Moves the focus onto the light, which must shrink the disc back to a point.
        depthOfField.focusDistance.Override(40f);
        RenderFrame();
        Assert.Equal(0f, ScreenColor(Width / 2 + 6).g, 0.01f);
    }

    /// <summary>A flat surface must not become darker, whether it is in focus or not.</summary>
    [Fact]
    public void DepthOfFieldKeepsFlatSurfaces()
    {
        // The floor reaches from z = 0 to z = 100 and thus lies before, in and behind the focus at
        // 4 m.
        AddUnlitBox(new(0f, -1f, 50f), new(400f, 0.1f, 100f), Color.gray);
        RenderFrame();
        float floor = ScreenColor(Width / 2, 4).g;
        AddDepthOfField(focalLength: 100f);
        RenderFrame();
        // Checks rows 4 to Height / 2 - 17, which stops short of the horizon, where the floor
        // borders on the background.
        Assert.All(Enumerable.Range(4, Height / 2 - 20), y => Assert.Equal(floor, ScreenColor(Width / 2, y).g, 0.01f));
    }

    /// <summary>Adds depth of field with a focus distance of 4 m.</summary>
    DepthOfField AddDepthOfField(float focalLength)
    {
        DepthOfField depthOfField = profile.Add<DepthOfField>();
        depthOfField.mode.Override(DepthOfFieldMode.Bokeh);
        depthOfField.focusDistance.Override(4f);
        // A longer focal length and a low aperture number both widen the disc, so callers set the
        // strength of the blur with the focal length alone.
        depthOfField.focalLength.Override(focalLength);
        depthOfField.aperture.Override(1f);
        return depthOfField;
    }

    /// <summary>Slanted edges get intermediate colors, and flat areas stay unchanged.</summary>
    [Fact]
    public void SmaaSmoothsSlantedEdges()
    {
        // A tilt of 8 degrees turns the long edges into stair steps on the screen.
        SceneObject sheet = AddUnlitBox(new(0f, 0f, 10f), new(20f, 5f, 0.1f), Color.white);
        sheet.transform.rotation = Quaternion.Euler(0f, 0f, 8f);
        // Without smoothing, pixels are either black or white, so those counted later are the work
        // of the effect.
        Assert.Equal(0, CountIntermediatePixels());
        profile.Add<SMAA>().EnableParameter.Override(true);
        profile.Add<SMAA>().mode.Override(SMAAMode.High);
        int intermediatePixels = CountIntermediatePixels();
        // The lower limit demands smoothing along the edges, and the upper limit rules out a blur
        // of larger areas.
        Assert.InRange(intermediatePixels, 60, 600);
        Assert.Equal(1f, ScreenColor().g, 0.01f);

        // Renders a frame before counting, so a setting changed just before the call is included.
        int CountIntermediatePixels()
        {
            RenderFrame();
            return PixelsOf(Device.Screen).Count(static color => color.g is > 0.03f and < 0.97f);
        }
    }

    [Fact]
    public void LensFlareAppearsOppositeLight()
    {
        AddUnlitBox(new(0f, 2f, 10f), Vector3.one * 0.8f, Color.white * 60f);
        // Bloom is active before the first measurement, so its own light is part of the initial
        // brightness and is not mistaken for a flare.
        Bloom bloom = profile.Add<Bloom>();
        bloom.intensity.Override(0.01f);
        bloom.mode.Override(BloomMode.EnhancedBloom);
        RenderFrame();
        // Projects the height of 2 m at a distance of 10 m to pixels. With a field of view of 60
        // degrees and 180 rows, this is 90 * 2 / (10 * 0.577), about 31. The flare is then
        // expected 17 rows below the center, in row 73.
        int lightOffset = (int)(Height / 2 * 2f / (10f * MathF.Tan(camera.fieldOfView * 0.5f * Mathf.Deg2Rad)));
        // The flare is an inverted image of the light, at 0.56 times its distance from the center.
        int flareY = Height / 2 - (int)(lightOffset * 0.56f);
        float initialBrightness = ScreenColor(Width / 2, flareY).g;
        profile.Add<LensFlares>().Enable.Override(true);
        RenderFrame();
        Assert.True(
            ScreenColor(Width / 2, flareY).g > initialBrightness + 0.01f,
            $"{ScreenColor(Width / 2, flareY).g} after {initialBrightness}"
        );
    }

    [Fact]
    public void BlursKeepExposureWithExtremeSettings()
    {
        camera.backgroundColor = Color.white;
        // Halves the white background. After a blur, 1 would mean that the exposure was lost and
        // 0.25 that it was applied twice.
        profile.Add<ColorAdjustments>().postExposure.Override(-1f);
        DualKawaseBlur kawaseBlur = profile.Add<DualKawaseBlur>();
        kawaseBlur.Enable.Override(true);
        kawaseBlur.blurPasses.Override(1);
        RenderFrame();
        Assert.Equal(0.5f, ScreenColor().g, 0.01f);
        // Switched off first, so that the next frames test the Gaussian blur alone.
        kawaseBlur.Enable.Override(false);
        GaussianBlur gaussianBlur = profile.Add<GaussianBlur>();
        gaussianBlur.EnableParameter.Override(true);
        // Zero iterations is the lower extreme: the image must still arrive with its exposure and
        // not turn black.
        gaussianBlur.BlurIterations.Override(0);
        RenderFrame();
        Assert.Equal(0.5f, ScreenColor().g, 0.01f);
        gaussianBlur.BlurIterations.Override(3);
        RenderFrame();
        Assert.Equal(0.5f, ScreenColor().g, 0.01f);
        Assert.Equal((0.75f, 3, 1f), RenderFeatureGaussianBlur.FindSettings());
    }

    [Fact]
    public void EffectParametersFollowScreenAndSettings()
    {
        var cameraData = new CameraData { pixelWidth = 1920f, pixelHeight = 1080f };
        // With 4 as the last argument the result is 4, but with 16 it is only 7, so there the size
        // of the screen sets the limit.
        Assert.Equal((4, 7), (BloomSettings.CountLevels(cameraData, 1, 4), BloomSettings.CountLevels(cameraData, 1, 16)));
        // The argument is a new object without any settings, so the expected number depends on the
        // defaults.
        Assert.Equal(0.68f, BloomSettings.GetParameters(new()).x, 1e-5f);
        // An image with the aspect 2 on a 16:9 screen shows 0.889 of its width and its full
        // height. The offset (1 - 0.889) / 2 = 0.0556 centers it.
        AssertNear(new(16f / 9f / 2f, 1f, 0.0555556f), UberPostParameters.GetDirtScaleOffset(2f, 16f / 9f));
        Assert.Equal(-4.9f, RenderFeatureLensFlares.GetScale(new LensFlares().Tint7.value), 1e-4f);
        // The radius is 14 pixels relative to the height, with a maximum of 0.05: 14 / 1080 is
        // about 0.013, while 14 / 200 = 0.07 is limited.
        Assert.Equal((14f / 1080f, 0.05f), (Radius(1080f), Radius(200f)));

        var kernel = new Vector4[RenderFeatureDepthOfField.KernelSize];
        RenderFeatureDepthOfField.PrepareBokehKernel(kernel, 0.05f, 0.5f, 5, 1f, 0f);
        // The points from index 21 on must have the radius that was passed as the second argument.
        Assert.All(kernel[21..], point => Assert.Equal(0.05f, point.z, 1e-5f));
        var nearFocus = new DepthOfField();
        // A focal length of 100 mm equals this distance of 0.1 m. The lens formula divides by
        // their difference, which would be zero here.
        nearFocus.focusDistance.value = 0.1f;
        nearFocus.focalLength.value = 100f;
        Assert.True(float.IsFinite(RenderFeatureDepthOfField.GetBlurAtInfinity(nearFocus)));

        static float Radius(float height) => RenderFeatureDepthOfField.GetMaxBokehRadiusInPixels(height);
    }
}
