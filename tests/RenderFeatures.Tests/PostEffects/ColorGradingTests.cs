/*
 * Renders a plain background through one grading setting at a time and compares the pixel on the
 * screen with a color worked out here. Background colors are display values, while ScreenColor
 * gives linear light, so the tests convert with `.linear` and `.gamma` before comparing. Settings
 * go into the shared `profile`, `config` and `camera` first, RenderFrame then applies them, and
 * ScreenColor reads the result. ApplySetting pairs each setting with its formula, and the
 * remaining tests cover the lookup table, tone curves, film grading and dithering.
 */
using Engine;
using Engine.Rendering;
using NimbraRenderer;

namespace RenderFeaturesTests.PostEffects;

/// <summary>Compares the colors that color grading produces with directly calculated ones.</summary>
public class ColorGradingTests : EffectTest
{
    static readonly Color[] colors = [new(0.5f, 0.5f, 0.5f), new(0.8f, 0.4f, 0.2f), new(0.05f, 0.1f, 0.3f), Color.white];

    /// <summary>
    /// "curve" has no case of its own in ApplySetting and is handled by `default`. A new name
    /// without a case would therefore test the curve again and still pass.
    /// </summary>
    public static TheoryData<string> Settings => new("exposure", "saturation", "filter", "mixer", "tones", "gain", "curve");

    /// <summary>The colors are interpolated between the entries of the lookup table, so small differences are accepted.</summary>
    [Theory]
    [MemberData(nameof(Settings))]
    public void GradedColorsMatchCalculation(string setting)
    {
        // Called once, before the loop, because it also adds the effect to the profile.
        Func<Vector3, Vector3> calculate = ApplySetting(setting);
        foreach (Color color in colors)
        {
            camera.backgroundColor = color;
            RenderFrame();
            Color light = color.linear;
            Vector3 expectedLight = calculate(new(light.r, light.g, light.b));
            Color actualColor = ScreenColor().gamma;
            // The screen cannot show values outside 0 to 1, so the calculated light is clamped
            // before it is converted. Comparing display values spreads the tolerance evenly over
            // dark and bright colors.
            Color expectedColor = new Color(
                Mathf.Clamp01(expectedLight.x),
                Mathf.Clamp01(expectedLight.y),
                Mathf.Clamp01(expectedLight.z)
            ).gamma;
            Assert.Equal(expectedColor.r, actualColor.r, 0.02f);
            Assert.Equal(expectedColor.g, actualColor.g, 0.02f);
            Assert.Equal(expectedColor.b, actualColor.b, 0.02f);
        }
    }

    [Fact]
    public void LookupTableSizeIsLimited()
    {
        camera.backgroundColor = Color.gray;
        // Gray has no saturation to lose, so it must come out unchanged, but the setting gives the
        // grading something to do.
        profile.Add<ColorAdjustments>().saturation.Override(-50f);
        RenderFeatureColorGrading grading = config.m_RendererFeatures.OfType<RenderFeatureColorGrading>().Single();
        grading.m_LutSize = 1;
        Assert.Throws<InvalidDataException>(() => grading.m_LutSize = 5000);
        RenderFrame();
        Assert.Equal(Color.gray.g, ScreenColor().gamma.g, 0.03f);
    }

    Func<Vector3, Vector3> ApplySetting(string setting)
    {
        switch (setting)
        {
            case "exposure":
                // Exposure counts in powers of two: 2^-1 = 0.5.
                profile.Add<ColorAdjustments>().postExposure.Override(-1f);
                return light => light * 0.5f;
            case "saturation":
                profile.Add<ColorAdjustments>().saturation.Override(-50f);
                // At -50 each channel moves halfway to the luminance, which is the average of
                // both.
                return light => (light + Vector3.one * GradingMath.Luminance(light)) * 0.5f;
            case "filter":
                // The filter is set as a display color. Converting it with `.gamma` makes its
                // factors in linear light exactly 1, 0.5 and 0.25.
                profile.Add<ColorAdjustments>().colorFilter.Override(new Color(1f, 0.5f, 0.25f).gamma);
                return light => new(light.x, light.y * 0.5f, light.z * 0.25f);
            case "mixer":
                ChannelMixer mixer = profile.Add<ChannelMixer>();
                mixer.redOutRedIn.Override(50f);
                mixer.redOutGreenIn.Override(50f);
                return light => light with { x = (light.x + light.y) * 0.5f };
            case "tones":
                profile.Add<Tonemapping>().mode.Override(TonemappingMode.ACES);
                return light => new(AcesCurve(light.x), AcesCurve(light.y), AcesCurve(light.z));
            case "gain":
                profile.Add<LiftGammaGain>().gain.Override(new(1f, 1f, 1f, -0.5f));
                return light => light * 0.5f;
            default:
                profile.Add<ColorCurves>().master.Override(new(AnimationCurve.Linear(0f, 0f, 1f, 0.5f)));
                return light => HalveDisplayColor(light);
        }
    }

    /// <summary>
    /// For example, light of 1 becomes 2.54 / 3.16 = 0.804, and 0.5 becomes 0.616, the value that
    /// the ACES case of the low dynamic range test expects.
    /// </summary>
    static float AcesCurve(float x) => x * (2.51f * x + 0.03f) / (x * (2.43f * x + 0.59f) + 0.14f);

    /// <summary>
    /// The curve works on display values, so halving there is not halving the light: white becomes
    /// 0.5 on the display, which is about 0.214 in light.
    /// </summary>
    static Vector3 HalveDisplayColor(Vector3 light)
    {
        Color displayColor = new Color(light.x, light.y, light.z).gamma * 0.5f;
        return new(displayColor.linear.r, displayColor.linear.g, displayColor.linear.b);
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
    public void ToneCurvesWorkWithLowDynamicRangeTable(TonemappingExtMode mode, float expected)
    {
        config.m_GradingMode = ColorGradingMode.LowDynamicRange;
        // The `.gamma` makes the light exactly 0.5, and the expected values are light too. With a
        // white point of 2, ReinhardLum gives 0.5 * (1 + 0.5 / 4) / 1.5 = 0.375.
        camera.backgroundColor = new Color(0.5f, 0.5f, 0.5f).gamma;
        TonemappingExt tonemapping = profile.Add<TonemappingExt>();
        tonemapping.mode.Override(mode);
        tonemapping.WhitePoint.Override(2f);
        tonemapping.WhiteClip.Override(2f);
        RenderFrame();
        Assert.Equal(expected, ScreenColor().g, 0.01f);
    }

    [Fact]
    public void LookupTableFollowsSettings()
    {
        camera.backgroundColor = Color.white;
        ColorAdjustments colors = profile.Add<ColorAdjustments>();
        // The green factor goes down and up again, so a table kept from an earlier frame would
        // fail. The last filter is white and changes nothing, which is why no grading pass may be
        // listed after the loop.
        foreach (float green in (float[])[0.5f, 0.25f, 1f])
        {
            colors.colorFilter.Override(new Color(1f, green, 1f).gamma);
            RenderFrame();
            Assert.Equal(green, ScreenColor().g, 0.02f);
        }
        Assert.DoesNotContain("Color Grading", passes.Names);
    }

    /// <summary>Film grading replaces standard grading and keeps gray neutral.</summary>
    [Fact]
    public void FilmGradingReplacesColorGrading()
    {
        // Full desaturation would turn red into gray. Red staying red below shows that this
        // setting is ignored while film grading is enabled.
        profile.Add<ColorAdjustments>().saturation.Override(-100f);
        CombineLUT filmGrading = profile.Add<CombineLUT>();
        filmGrading.Enable.Override(true);
        camera.backgroundColor = new Color(0.18f, 0.18f, 0.18f).gamma;
        RenderFrame();
        Color gray = ScreenColor();
        Assert.Equal(0.18f, gray.g, 0.03f);
        Assert.Equal(gray.g, gray.r, 0.01f);
        Assert.Equal(gray.g, gray.b, 0.01f);
        camera.backgroundColor = Color.red;
        RenderFrame();
        Assert.True(ScreenColor().r > 4f * ScreenColor().g, "Standard color grading is still applied.");
        filmGrading.Temp.Override(3000f);
        camera.backgroundColor = Color.gray;
        RenderFrame();
        Assert.True(ScreenColor().b > ScreenColor().r, "A white balance for warm light must make the image cooler.");
    }

    /// <summary>The brightness is between two steps of the display. With dithering, adjacent pixels use both steps.</summary>
    [Fact]
    public void DitheringPreventsColorBands()
    {
        // 0.1 * 255 = 25.5 lies between two steps. The small exposure raises it only to about
        // 25.6, so steps 25 and 26 must both appear among the 16 pixels.
        camera.backgroundColor = new Color(0.1f, 0.1f, 0.1f);
        profile.Add<ColorAdjustments>().postExposure.Override(0.012f);
        RenderFrame();
        var values = new HashSet<float>();
        for (int x = 0; x < 16; x++)
            values.Add(ScreenColor(100 + x, 90).g);
        Assert.Equal(2, values.Count);
    }
}
