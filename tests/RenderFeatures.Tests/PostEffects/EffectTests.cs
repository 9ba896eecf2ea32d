/*
 * Checks effects by building a small scene of boxes, rendering it, and comparing single pixels
 * with and without the effect. Effects are added to `look`, RenderFrame applies the current
 * settings, and Seen reads the latest frame, so a value needed for comparison has to be stored
 * before the next frame. Pixel positions are mostly given relative to the middle of the image, and
 * rows count from the bottom. Two tests work without the camera: one blits the sharpening pass
 * directly, and the last one calls the calculation functions of the features.
 */
using Engine;
using Engine.Rendering;
using NimbraRenderer;

namespace RenderFeaturesTests.PostEffects;

/// <summary>Tests the results of single effects, and the values that are calculated from their settings.</summary>
public class EffectTests : EffectTest
{
    [Theory]
    [InlineData(BloomMode.Bloom)]
    [InlineData(BloomMode.DualKawaseBloom)]
    [InlineData(BloomMode.EnhancedBloom)]
    public void BrightThingsGlow(BloomMode mode)
    {
        AddGlow(new(0f, 0f, 10f), Vector3.one, Color.white * 8f);
        RenderFrame();
        // The pixel must be black without bloom, otherwise the light found there later would prove
        // nothing.
        Assert.Equal(0f, Seen(Width / 2 + 20).g);
        Bloom bloom = look.Add<Bloom>();
        bloom.intensity.Override(0.2f);
        bloom.mode.Override(mode);
        RenderFrame();
        Assert.InRange(Seen(Width / 2 + 20).g, 0.0005f, 0.9f);
        // With an even width, the middle lies between two pixels. The centers of +20 and -21 are
        // both 20.5 pixels away from it, so a glow that is not shifted has the same brightness at
        // both.
        Assert.Equal(Seen(Width / 2 + 20).g, Seen(Width / 2 - 21).g, 0.02f);
    }

    [Theory]
    [InlineData(BloomMode.Bloom)]
    [InlineData(BloomMode.DualKawaseBloom)]
    public void ScatterSpreadsTheGlow(BloomMode mode)
    {
        AddGlow(new(0f, 0f, 10f), Vector3.one, Color.white * 8f);
        Bloom bloom = look.Add<Bloom>();
        bloom.intensity.Override(0.2f);
        bloom.mode.Override(mode);
        // Returns how much of the glow near the box is left farther out. The ratio cancels the
        // total brightness, which may change with the scatter as well. Each call changes the
        // shared bloom setting and renders a new frame.
        float Farther(float scatter)
        {
            bloom.scatter.Override(scatter);
            RenderFrame();
            return Seen(Width / 2 + 40).g / Seen(Width / 2 + 14).g;
        }
        float less = Farther(0.4f);
        float usual = Farther(0.7f);
        Assert.True(less < usual && usual < Farther(1f), $"{less} {usual} {Farther(1f)}");
    }

    /// <summary>A small light of any brightness is clamped to white before it is blurred.</summary>
    [Fact]
    public void BlursSpreadWhatIsSeen()
    {
        // If the brightness of 100 were blurred without clamping, even a hundredth of it would
        // still be white, and the upper limit of 0.9 would be exceeded.
        AddGlow(new(0f, 0f, 10f), Vector3.one * 0.5f, Color.white * 100f);
        look.Add<DualKawaseBlur>().Enable.Override(true);
        RenderFrame();
        Assert.InRange(Seen().g, 0.01f, 0.9f);
    }

    /// <summary>
    /// Changes near both ends of the volume's weight must be small, so that the blur neither starts nor ends abruptly.
    /// </summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void BlursComeWithTheWeightOfTheirVolume(bool isWide)
    {
        AddGlow(new(0f, 0f, 10f), new(4f, 100f, 1f), Color.white);
        RenderFrame();
        // Searches from the middle to the right for the first pixel outside the white strip. It is
        // found in the sharp image, because the blur would move the place where the brightness
        // falls below 0.5.
        int edge = Enumerable.Range(Width / 2, Width / 2).First(x => Seen(x).g < 0.5f);
        if (isWide)
        {
            look.Add<DualKawaseBlur>().Enable.Override(true);
            look.Get<DualKawaseBlur>()!.blurPasses.Override(6);
        }
        else
        {
            look.Add<GaussianBlur>().EnableParameter.Override(true);
            look.Get<GaussianBlur>()!.DownSampleNum.Override(0);
        }
        // Sets the weight of the volume on the "Look" object and returns the brightness 5 pixels
        // outside the strip. That place is black without blur, so its value measures the strength
        // of the blur.
        float Beside(float weight)
        {
            SceneObject.Find("Look")!.GetComponent<Volume>()!.weight = weight;
            RenderFrame();
            return Seen(edge + 5).g;
        }
        Assert.InRange(Beside(1f), 0.1f, 0.9f);
        // A weight just below 1 must look almost like the full blur, and a weight just above 0
        // almost like none. A blur that is switched on or off at some weight near the ends would
        // jump by more than 0.03.
        Assert.Equal(Beside(1f), Beside(0.98f), 0.03f);
        Assert.Equal(0f, Beside(0.02f), 0.03f);
    }

    /// <summary>Sharpening of any strength changes only the edges.</summary>
    [Theory]
    [InlineData(SharpeningMode.Simple)]
    [InlineData(SharpeningMode.RCAS)]
    public void SharpeningLeavesEvenSurfacesAlone(SharpeningMode mode)
    {
        camera.backgroundColor = new(0.5f, 0.6f, 0.8f);
        Sharpening sharpening = look.Add<Sharpening>();
        sharpening.mode.value = mode;
        // Both strengths are set together, so the test does not depend on which of them the tested
        // mode reads. Zero gives the reference image.
        sharpening.intensity.value = sharpening.RCASIntensity.value = 0f;
        RenderFrame();
        Color before = Seen();
        sharpening.intensity.value = sharpening.RCASIntensity.value = 100f;
        RenderFrame();
        Assert.Equal(before.r, Seen().r, 0.01f);
        Assert.Equal(before.b, Seen().b, 0.01f);
    }

    /// <summary>
    /// In front of a bright sky, a pixel that is slightly brighter or darker than its neighbors must not become a dot.
    /// </summary>
    [Theory]
    [InlineData(9f, 15f)]
    [InlineData(1f, 0.7f)]
    public void SharpeningMakesNoDots(float around, float light)
    {
        // The float format keeps brightness above 1, which the case with 9 and 15 needs. Index 4
        // is the middle of the 3 x 3 pixels.
        var picture = new Texture2D(3, 3, GraphicsFormat.R32G32B32A32_SFloat) { filterMode = FilterMode.Point };
        picture.SetPixels([.. Enumerable.Range(0, 9).Select(i => Color.white * (i == 4 ? light : around))]);
        picture.Apply();
        Material sharpening = new(Shader.Find("PostEffects/Enlarging")!);
        sharpening.SetTexture("EASUTexture", picture);
        sharpening.SetFloat("u_FsrRCASLimit", 0.1875f);
        var sharp = new RenderTexture(3, 3, 0, GraphicsFormat.R32G32B32A32_SFloat);
        // Runs only pass 1 of the shader, so no other effect can influence the result.
        Graphics.Blit(picture, sharp, sharpening, 1);
        // The middle pixel may move towards its neighbors but not beyond the range of both values.
        // For 9 and 15 the result must lie between 8.91 and 15.15.
        Assert.InRange(PixelOf(sharp, 1, 1).g, 0.99f * MathF.Min(around, light), 1.01f * MathF.Max(around, light));
    }

    /// <summary>An example is a character that is rendered into a texture and shown over other content.</summary>
    [Fact]
    public void WhatIsAroundAThingStaysTransparent()
    {
        var texture = new RenderTexture(Width, Height, 24, GraphicsFormat.R8G8B8A8_SRGB);
        camera.targetTexture = texture;
        camera.backgroundColor = Color.clear;
        config.m_RendererFeatures.OfType<DRenderFeatureUberPostEffect>().Single().use_alpha = true;
        look.Add<TAA>().EnableParameter.Override(true);
        look.Add<DepthOfField>().mode.Override(DepthOfFieldMode.Bokeh);
        AddGlow(new(0f, 0f, 10f), Vector3.one, Color.white);
        // Temporal anti-aliasing mixes in earlier frames, so several frames are rendered to
        // include its history in the result.
        for (int frame = 0; frame < 4; frame++)
            RenderFrame();
        Assert.Equal(1f, PixelOf(texture, Width / 2, Height / 2).a);
        Assert.Equal(0f, PixelOf(texture, 10, 10).a);
        look.Add<DualKawaseBlur>().Enable.Override(true);
        RenderFrame();
        // The blur spreads the alpha of the box as well, so the middle may lose some of it but
        // must not become transparent. The corner gets a tolerance for the same reason.
        Assert.InRange(PixelOf(texture, Width / 2, Height / 2).a, 0.1f, 1f);
        Assert.Equal(0f, PixelOf(texture, 1, 1).a, 0.1f);
        camera.targetTexture = null;
    }

    /// <summary>A rotating camera blurs edges, but movement while the camera was disabled does not count.</summary>
    [Fact]
    public void OnlyMovementBlurs()
    {
        look.Add<MotionBlur>().intensity.Override(1f);
        AddGlow(new(0f, 0f, 10f), new(4f, 100f, 1f), Color.white);
        RenderFrame();
        camera.enabled = false;
        // This frame passes while the camera is disabled. The rotation by 5 degrees that follows
        // must not count as movement in the first frame after the camera is enabled again.
        RenderFrame();
        camera.transform.eulerAngles = new(0f, 5f, 0f);
        camera.enabled = true;
        RenderFrame();
        Assert.Equal(0, GreyPixels());
        // Turning back while the camera is enabled is real movement. The lower limit requires
        // visible blur, and the upper one keeps it near the two edges of the strip.
        camera.transform.eulerAngles = default;
        RenderFrame();
        Assert.InRange(GreyPixels(), 8, 40);
        // Changes of the projection do not blur either, as when a player resizes the window.
        foreach (
            Action change in (Action[])
                [() => camera.aspect *= 3f, () => camera.orthographic = true, () => camera.orthographic = false]
        )
        {
            // Lets the camera rest for a frame, so that only the change of the projection
            // separates the next two frames. The changes build on each other: the last one returns
            // from the orthographic projection that the second one set.
            RenderFrame();
            change();
            RenderFrame();
            Assert.Equal(0, GreyPixels());
        }

        // Counts the pixels of one row that are neither black nor white. A sharp white strip on
        // black has none, so each one comes from blur.
        static int GreyPixels() => Enumerable.Range(0, Width).Count(static x => Seen(x).g is > 0.01f and < 0.99f);
    }

    /// <summary>Where two walls meet, the corner is darker than the surfaces next to it.</summary>
    /// <param name="asksForNormals">Whether the effect requests a normal buffer, which does not exist here.</param>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void CornersAreDark(bool asksForNormals)
    {
        config.m_RendererFeatures.OfType<RenderFeatureGTAO>().Single().m_useNormalBuffer = asksForNormals;
        camera.transform.position = new(3f, 3f, 0f);
        camera.transform.LookAt(new(0f, 0f, 8f));
        // The top of the floor is at y = 0 and the front of the wall at z = 8. They meet where the
        // camera looks, so the corner is in the middle of the image and the pixel 3 rows below it
        // is on the floor.
        AddGlow(new(0f, -0.5f, 6f), new(30f, 1f, 30f), Color.gray);
        AddGlow(new(0f, 5f, 8.5f), new(30f, 10f, 1f), Color.gray);
        RenderFrame();
        float before = Seen(Width / 2, Height / 2 - 3).g;
        GTAO corners = look.Add<GTAO>();
        corners.Enable.Override(true);
        corners.Intensity.Override(1f);
        RenderFrame();
        float corner = Seen(Width / 2, Height / 2 - 3).g;
        Assert.True(corner < before * 0.85f, $"The corner has the brightness {corner}, and {before} without the effect.");
        // Both boxes have the same even color, so `before` also serves as the reference for places
        // far from the corner.
        Assert.Equal(before, Seen(Width / 2, 8).g, before * 0.1f);
        // Flat surfaces do not change, up to the edge of the image.
        Assert.All(Enumerable.Range(20, 40), y => Assert.Equal(before, Seen(1, y).g, before * 0.02f));
    }

    /// <summary>
    /// Ambient occlusion affects only ambient light. Fog in front of a corner and sunlight keep their brightness.
    /// </summary>
    [Theory]
    [InlineData("fog")]
    [InlineData("sun")]
    public void OtherLightIsNotDarkened(string light)
    {
        camera.transform.position = new(3f, 3f, 0f);
        camera.transform.LookAt(new(0f, 0f, 8f));
        AddBox(new(0f, -0.5f, 6f), new(30f, 1f, 30f), Color.gray);
        AddBox(new(0f, 5f, 8.5f), new(30f, 10f, 1f), Color.gray);
        // Ambient light is the only light at first, with the same value for all three color
        // channels. This gives the reference for how strongly the corner is darkened.
        SceneLighting.ambientProbe = new()
        {
            [0, 0] = 0.3f,
            [1, 0] = 0.3f,
            [2, 0] = 0.3f,
        };
        GTAO corners = look.Add<GTAO>();
        corners.Intensity.Override(1f);
        // Returns the share of the brightness that remains in the corner when the effect is
        // enabled. Both frames use the current lighting, so the results with and without the
        // additional light can be compared.
        float LeftInCorner()
        {
            corners.Enable.Override(false);
            RenderFrame();
            float before = Seen(Width / 2, Height / 2 - 3).g;
            corners.Enable.Override(true);
            RenderFrame();
            return Seen(Width / 2, Height / 2 - 3).g / before;
        }
        float dull = LeftInCorner();
        if (light == "sun")
            AddSun(50f, 0f);
        else
        {
            look.Add<SceneSetting>().isActive.value = true;
            SceneWeather weather = look.Add<SceneWeather>();
            weather.isActive.value = true;
            weather.fogColor.Override(Color.white);
            weather.fogDepthStart.Override(0f);
            weather.fogDepthDensity.Override(0.3f);
            weather.fogHeightDensity.Override(0.001f);
        }
        float bright = LeftInCorner();
        // The additional light must at least halve the relative loss. If 0.6 remains under ambient
        // light, the loss is 0.4, and more than 0.8 must remain with sun or fog. The first
        // condition makes sure that there is darkening to compare with.
        Assert.True(dull < 0.9f && 1f - bright < 0.5f * (1f - dull), $"{dull} {bright}");
    }

    /// <summary>
    /// Ambient occlusion and depth of field do not support orthographic cameras and must not change their images.
    /// </summary>
    [Fact]
    public void PlansAreNeitherDarkNorBlurred()
    {
        camera.orthographic = true;
        camera.orthographicSize = 5f;
        AddGlow(new(0f, 0f, 30f), new(30f, 30f, 1f), Color.gray);
        AddGlow(new(0f, 0f, 20f), new(2f, 2f, 20f), Color.white);
        // Renders a frame and returns three of its pixels. They are compared without tolerance,
        // because the effects must leave the image exactly as it was.
        Color[] Look()
        {
            RenderFrame();
            return [Seen(), Seen(Width / 2 + 24), Seen(20, 20)];
        }
        Color[] before = Look();
        look.Add<GTAO>().Enable.Override(true);
        look.Add<DepthOfField>().mode.Override(DepthOfFieldMode.Bokeh);
        Assert.Equal(before, Look());
    }

    /// <summary>A small light is a point in focus and a disc out of focus.</summary>
    [Fact]
    public void WhatIsOutOfFocusIsBlurred()
    {
        AddGlow(new(0f, 0f, 40f), Vector3.one * 1.2f, Color.white * 4f);
        RenderFrame();
        // The pixel beside the light is black in a sharp image, so any light there later comes
        // from the disc of the blur.
        Assert.Equal(0f, Seen(Width / 2 + 6).g);
        DepthOfField lens = AddLens(focalLength: 200f);
        RenderFrame();
        Assert.True(Seen(Width / 2 + 6).g > 0.01f);
        // The light is 40 m away, so this puts it in focus and the disc must shrink to a point
        // again.
        lens.focusDistance.Override(40f);
        RenderFrame();
        Assert.Equal(0f, Seen(Width / 2 + 6).g, 0.01f);
    }

    /// <summary>A flat surface must not become darker, whether it is in focus or not.</summary>
    [Fact]
    public void FocusLeavesEvenSurfacesAlone()
    {
        AddGlow(new(0f, -1f, 50f), new(400f, 0.1f, 100f), Color.gray);
        RenderFrame();
        float floor = Seen(Width / 2, 4).g;
        AddLens(focalLength: 100f);
        RenderFrame();
        // The rows run from the bottom of the image to 17 below its middle. They stay on the floor
        // below the horizon and cover near and far distances, both in and out of focus.
        Assert.All(Enumerable.Range(4, Height / 2 - 20), y => Assert.Equal(floor, Seen(Width / 2, y).g, 0.01f));
    }

    /// <summary>Adds depth of field with a focus distance of 4 m.</summary>
    DepthOfField AddLens(float focalLength)
    {
        DepthOfField lens = look.Add<DepthOfField>();
        lens.mode.Override(DepthOfFieldMode.Bokeh);
        lens.focusDistance.Override(4f);
        lens.focalLength.Override(focalLength);
        lens.aperture.Override(1f);
        return lens;
    }

    /// <summary>Slanted edges get intermediate colors, and flat areas stay unchanged.</summary>
    [Fact]
    public void EdgesAreSmoothedByTheirShape()
    {
        SceneObject sheet = AddGlow(new(0f, 0f, 10f), new(20f, 5f, 0.1f), Color.white);
        // A slight slope turns the long edges into wide stairs, which show whether smoothing
        // follows the shape of the edge.
        sheet.transform.rotation = Quaternion.Euler(0f, 0f, 8f);
        Assert.Equal(0, Between());
        look.Add<SMAA>().EnableParameter.Override(true);
        look.Add<SMAA>().mode.Override(SMAAMode.High);
        int steps = Between();
        // The lower limit requires smoothing along the edges. The upper one fails if the effect
        // blurs the areas beside them as well.
        Assert.InRange(steps, 60, 600);
        Assert.Equal(1f, Seen().g, 0.01f);

        // Renders a frame and counts the pixels of the whole screen whose green is neither black
        // nor white.
        int Between()
        {
            RenderFrame();
            return PixelsOf(Device.Screen).Count(static color => color.g is > 0.03f and < 0.97f);
        }
    }

    /// <summary>
    /// Compares the place of the flare before and after the effect is added. Bloom is already
    /// active in the first frame, so its glow is part of `before` and cannot be mistaken for a
    /// flare.
    /// </summary>
    [Fact]
    public void FlaresStandAcrossTheMiddle()
    {
        AddGlow(new(0f, 2f, 10f), Vector3.one * 0.8f, Color.white * 60f);
        Bloom bloom = look.Add<Bloom>();
        bloom.intensity.Override(0.01f);
        bloom.mode.Override(BloomMode.EnhancedBloom);
        RenderFrame();
        // Projects the light, 2 above the axis at a distance of 10, to rows above the middle. With
        // a Height of 180 and a field of view of 60 degrees this gives 90 * 2 / 5.77 = 31, and the
        // flare lies 17 rows below the middle, in row 73.
        int light = (int)(Height / 2 * 2f / (10f * MathF.Tan(camera.fieldOfView * 0.5f * Mathf.Deg2Rad)));
        // The flare is an inverted image of the light, at 0.56 times its distance from the center.
        int place = Height / 2 - (int)(light * 0.56f);
        float before = Seen(Width / 2, place).g;
        look.Add<LensFlares>().Enable.Override(true);
        RenderFrame();
        Assert.True(Seen(Width / 2, place).g > before + 0.01f, $"{Seen(Width / 2, place).g} after {before}");
    }

    /// <summary>
    /// An exposure of -1 turns white into 0.5, and blurring an even image must not change that. A
    /// result of 1 would mean that the grading was lost, and 0.25 that it was applied twice.
    /// </summary>
    [Fact]
    public void BlursKeepTheLookAndOddSettings()
    {
        camera.backgroundColor = Color.white;
        look.Add<ColorAdjustments>().postExposure.Override(-1f);
        DualKawaseBlur wide = look.Add<DualKawaseBlur>();
        wide.Enable.Override(true);
        wide.blurPasses.Override(1);
        RenderFrame();
        Assert.Equal(0.5f, Seen().g, 0.01f);
        wide.Enable.Override(false);
        GaussianBlur even = look.Add<GaussianBlur>();
        even.EnableParameter.Override(true);
        // Zero iterations leave nothing to blur, but the graded image must still reach the screen.
        even.BlurIterations.Override(0);
        RenderFrame();
        Assert.Equal(0.5f, Seen().g, 0.01f);
        even.BlurIterations.Override(3);
        RenderFrame();
        Assert.Equal(0.5f, Seen().g, 0.01f);
        // The 3 is the number of iterations that was set above.
        Assert.Equal((0.75f, 3, 1f), RenderFeatureGaussianBlur.FindSettings());
    }

    [Fact]
    public void SizesFollowTheScreenAndTheSettings()
    {
        var hd = new CameraData { pixelWidth = 1920f, pixelHeight = 1080f };
        // The last argument limits the number of levels. A limit of 4 is reached, while with 16
        // the size of the screen allows only 7.
        Assert.Equal((4, 7), (BloomSettings.CountLevels(hd, 1, 4), BloomSettings.CountLevels(hd, 1, 16)));
        Assert.Equal(0.68f, BloomSettings.Parameters(new()).x, 1e-5f);
        // A picture twice as wide as high fills a 16:9 screen without distortion: 0.889 of its
        // width is shown, and the offset (1 - 0.889) / 2 = 0.0556 centers it.
        AssertNear(new(16f / 9f / 2f, 1f, 0.0555556f), UberLook.DirtPlace(2f, 16f / 9f));
        Assert.Equal(-4.9f, RenderFeatureLensFlares.ScaleOf(new LensFlares().Tint7.value), 1e-4f);
        // Despite the name of the method, the radius is a fraction of the image height. 14 / 1080
        // is about 0.013, but 14 / 200 = 0.07 exceeds the limit of 0.05.
        Assert.Equal((14f / 1080f, 0.05f), (Radius(1080f), Radius(200f)));

        var kernel = new Vector4[RenderFeatureDepthOfField.KernelSize];
        RenderFeatureDepthOfField.PrepareBokehKernel(kernel, 0.05f, 0.5f, 5, 1f, 0f);
        // From index 21 on, the points must carry the full radius of 0.05 that was passed in.
        Assert.All(kernel[21..], point => Assert.Equal(0.05f, point.z, 1e-5f));
        var near = new DepthOfField();
        // A focal length of 100 mm equals the focus distance of 0.1 m. Dividing by their
        // difference, as the lens formula does, would give no finite number.
        near.focusDistance.value = 0.1f;
        near.focalLength.value = 100f;
        Assert.True(float.IsFinite(RenderFeatureDepthOfField.BlurAtInfinity(near)));

        static float Radius(float height) => RenderFeatureDepthOfField.GetMaxBokehRadiusInPixels(height);
    }
}
