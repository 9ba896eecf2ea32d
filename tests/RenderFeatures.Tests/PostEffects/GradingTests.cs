/*
 * Checks color grading by filling the background with a known color, rendering a frame and reading
 * the result back. Set does two things for a named setting: it writes the override into the
 * profile and returns the formula, in linear light, that the renderer has to match. Film and Half
 * supply the two formulas that are not plain products. The remaining tests cover the size and
 * renewal of the lookup table, tone curves, film grading and dithering.
 */
using Engine;
using Engine.Rendering;
using NimbraRenderer;

namespace RenderFeaturesTests.PostEffects;

/// <summary>Compares the colors that color grading produces with directly calculated ones.</summary>
public class GradingTests : EffectTest
{
    /// <summary>
    /// Gray and white show errors in neutral tones and at the upper end, and the two tinted colors
    /// show channels that are mixed up.
    /// </summary>
    static readonly Color[] colors = [new(0.5f, 0.5f, 0.5f), new(0.8f, 0.4f, 0.2f), new(0.05f, 0.1f, 0.3f), Color.white];

    /// <summary>
    /// Set handles "curve" in its default case, so a new name without its own case would be tested
    /// as a curve.
    /// </summary>
    public static TheoryData<string> Settings => new("exposure", "saturation", "filter", "mixer", "tones", "gain", "curve");

    /// <summary>The colors are interpolated between the entries of the lookup table, so small differences are accepted.</summary>
    [Theory]
    [MemberData(nameof(Settings))]
    public void ColorsComeOutAsReckoned(string setting)
    {
        // Must run before the first frame, because it also writes the setting into the profile.
        Func<Vector3, Vector3> expected = Set(setting);
        foreach (Color color in colors)
        {
            camera.backgroundColor = color;
            RenderFrame();
            // The formulas work on linear light. For exposure, gray 0.5 becomes about 0.21, is
            // halved to 0.107 and is compared as about 0.36 after encoding.
            Color light = color.linear;
            Vector3 wanted = expected(new(light.r, light.g, light.b));
            Color seen = Seen().gamma;
            // Compared after encoding, because a tolerance of 0.02 in linear light would hide
            // large errors in dark colors.
            Color reckoned = new Color(Mathf.Clamp01(wanted.x), Mathf.Clamp01(wanted.y), Mathf.Clamp01(wanted.z)).gamma;
            Assert.Equal(reckoned.r, seen.r, 0.02f);
            Assert.Equal(reckoned.g, seen.g, 0.02f);
            Assert.Equal(reckoned.b, seen.b, 0.02f);
        }
    }

    [Fact]
    public void TheTableHasASizeThatWorks()
    {
        camera.backgroundColor = Color.gray;
        // Lower saturation leaves gray as it is, so a deviation in the final check comes from the
        // table and not from the setting.
        look.Add<ColorAdjustments>().saturation.Override(-50f);
        RenderFeatureColorGrading grading = config.m_RendererFeatures.OfType<RenderFeatureColorGrading>().Single();
        // A size of 1 is accepted without an exception and 5000 is refused. The frame rendered
        // afterwards must still have the right color.
        grading.m_LutSize = 1;
        Assert.Throws<InvalidDataException>(() => grading.m_LutSize = 5000);
        RenderFrame();
        Assert.Equal(Color.gray.g, Seen().gamma.g, 0.03f);
    }

    Func<Vector3, Vector3> Set(string setting)
    {
        switch (setting)
        {
            case "exposure":
                // Exposure counts in powers of two: 2 to the power of -1 is 0.5.
                look.Add<ColorAdjustments>().postExposure.Override(-1f);
                return light => light * 0.5f;
            case "saturation":
                // At -50, a color moves halfway to its luminance, which is the average of both.
                look.Add<ColorAdjustments>().saturation.Override(-50f);
                return light => (light + Vector3.one * GradingMath.Luminance(light)) * 0.5f;
            case "filter":
                // The filter is given in encoded form, so that its linear factors are exactly 1,
                // 0.5 and 0.25.
                look.Add<ColorAdjustments>().colorFilter.Override(new Color(1f, 0.5f, 0.25f).gamma);
                return light => new(light.x, light.y * 0.5f, light.z * 0.25f);
            case "mixer":
                ChannelMixer mixer = look.Add<ChannelMixer>();
                // The values are percentages. Red becomes half red plus half green, so white stays
                // white.
                mixer.redOutRedIn.Override(50f);
                mixer.redOutGreenIn.Override(50f);
                return light => light with { x = (light.x + light.y) * 0.5f };
            case "tones":
                look.Add<Tonemapping>().mode.Override(TonemappingMode.ACES);
                return light => new(Film(light.x), Film(light.y), Film(light.z));
            case "gain":
                // The fourth component is added to a neutral gain of 1, which leaves 0.5.
                look.Add<LiftGammaGain>().gain.Override(new(1f, 1f, 1f, -0.5f));
                return light => light * 0.5f;
            default:
                look.Add<ColorCurves>().master.Override(new(AnimationCurve.Linear(0f, 0f, 1f, 0.5f)));
                return light => Half(light);
        }
    }

    /// <summary>
    /// Maps 0 to 0 and 1 to 2.54 / 3.16, about 0.80, separately for each channel.
    /// </summary>
    static float Film(float x) => x * (2.51f * x + 0.03f) / (x * (2.43f * x + 0.59f) + 0.14f);

    /// <summary>
    /// The curve acts on encoded values, so light is encoded, halved and decoded: 1 becomes 0.5 and
    /// then about 0.21, not 0.5.
    /// </summary>
    static Vector3 Half(Vector3 light)
    {
        Color seen = new Color(light.x, light.y, light.z).gamma * 0.5f;
        return new(seen.linear.r, seen.linear.g, seen.linear.b);
    }

    /// <summary>
    /// If the lookup table contains only the range of the display, the last effect applies the tone curve, including curves with
    /// parameters.
    /// </summary>
    [Theory]
    [InlineData(TonemappingExtMode.None, 0.5f)]
    [InlineData(TonemappingExtMode.ReinhardLum, 0.375f)]
    [InlineData(TonemappingExtMode.Neutral, 0.416f)]
    [InlineData(TonemappingExtMode.NeutralAdvance, 0.208f)]
    [InlineData(TonemappingExtMode.MarmosetACES, 0.374f)]
    [InlineData(TonemappingExtMode.ACES, 0.616f)]
    public void MoreToneCurvesWorkWithoutATableOfAllLight(TonemappingExtMode mode, float expected)
    {
        config.m_GradingMode = ColorGradingMode.LowDynamicRange;
        // The background is 0.5 in linear light. ReinhardLum with white at 2 gives 0.5 * (1 + 0.5
        // / 4) / 1.5 = 0.375, and ACES gives Film(0.5), about 0.616.
        camera.backgroundColor = new Color(0.5f, 0.5f, 0.5f).gamma;
        TonemappingExt tones = look.Add<TonemappingExt>();
        tones.mode.Override(mode);
        tones.WhitePoint.Override(2f);
        tones.WhiteClip.Override(2f);
        RenderFrame();
        Assert.Equal(expected, Seen().g, 0.01f);
    }

    [Fact]
    public void TheTableIsMadeAnewWhenItsValuesChange()
    {
        camera.backgroundColor = Color.white;
        ColorAdjustments colors = look.Add<ColorAdjustments>();
        foreach (float green in (float[])[0.5f, 0.25f, 1f])
        {
            colors.colorFilter.Override(new Color(1f, green, 1f).gamma);
            RenderFrame();
            Assert.Equal(green, Seen().g, 0.02f);
        }
        // The last filter is plain white and changes nothing, so the pass must be absent.
        Assert.DoesNotContain("Color Grading", passes.Names);
    }

    /// <summary>Film grading replaces standard grading and keeps gray neutral.</summary>
    [Fact]
    public void FilmGradingTakesOver()
    {
        // This would turn red into gray, so the red background below reveals whether standard
        // grading still runs.
        look.Add<ColorAdjustments>().saturation.Override(-100f);
        CombineLUT film = look.Add<CombineLUT>();
        film.Enable.Override(true);
        camera.backgroundColor = new Color(0.18f, 0.18f, 0.18f).gamma;
        RenderFrame();
        Color grey = Seen();
        Assert.Equal(0.18f, grey.g, 0.03f);
        Assert.Equal(grey.g, grey.r, 0.01f);
        Assert.Equal(grey.g, grey.b, 0.01f);
        camera.backgroundColor = Color.red;
        RenderFrame();
        Assert.True(Seen().r > 4f * Seen().g, "Standard color grading is still applied.");
        film.Temp.Override(3000f);
        camera.backgroundColor = Color.gray;
        RenderFrame();
        Assert.True(Seen().b > Seen().r, "A white balance for warm light must make the image cooler.");
    }

    /// <summary>The brightness is between two steps of the display. With dithering, adjacent pixels use both steps.</summary>
    [Fact]
    public void SmoothRampsHaveNoBands()
    {
        // On a scale of 255 steps, 0.1 is 25.5. The exposure multiplies light by 2 to the power of
        // 0.012, about 1.008, which moves it only to about 25.6, still between 25 and 26.
        camera.backgroundColor = new Color(0.1f, 0.1f, 0.1f);
        look.Add<ColorAdjustments>().postExposure.Override(0.012f);
        RenderFrame();
        var values = new HashSet<float>();
        for (int x = 0; x < 16; x++)
            values.Add(Seen(100 + x, 90).g);
        // One value would mean no dithering, and three or more would mean noise wider than one
        // step.
        Assert.Equal(2, values.Count);
    }
}
