namespace Engine.Rendering;

/// <summary>Converts color grading settings to the vectors that the grading shaders need.</summary>
public static class GradingMath
{
    public static float Luminance(Vector3 linear) => 0.2126729f * linear.x + 0.7151522f * linear.y + 0.072175f * linear.z;

    /// <summary>
    /// Returns the factors for the long, middle and short cone responses that shift the white point. Both settings range from
    /// -100 to 100; positive values are warmer and more magenta.
    /// </summary>
    public static Vector3 ColorBalanceToLMSCoeffs(float temperature, float tint)
    {
        float warmth = temperature / 65f;
        float x = 0.31271f - warmth * (warmth < 0f ? 0.1f : 0.05f);
        float daylight = 2.87f * x - 3f * x * x - 0.27509508f;
        float y = daylight + tint / 65f * 0.05f;
        Vector3 reference = new(0.949237f, 1.03542f, 1.08728f);
        Vector3 white = ChromaticityToLMS(x, y);
        return new(reference.x / white.x, reference.y / white.y, reference.z / white.z);
    }

    /// <summary>
    /// Converts the color wheels for lift, gamma and gain to an additive, an exponential and a multiplicative color.
    /// </summary>
    public static (Vector4 lift, Vector4 gamma, Vector4 gain) PrepareLiftGammaGain(Vector4 lift, Vector4 gamma, Vector4 gain)
    {
        Vector3 offset = RemoveLuminance(ToLinear(lift) * 0.15f) + Vector3.one * lift.w;
        Vector3 power = RemoveLuminance(ToLinear(gamma) * 0.8f) + Vector3.one * (gamma.w + 1f);
        Vector3 factor = RemoveLuminance(ToLinear(gain) * 0.8f) + Vector3.one * (gain.w + 1f);
        Vector3 exponent = new(1f / MathF.Max(power.x, 1e-3f), 1f / MathF.Max(power.y, 1e-3f), 1f / MathF.Max(power.z, 1e-3f));
        return (offset, exponent, factor);
    }

    public static (Vector4 shadows, Vector4 midtones, Vector4 highlights) PrepareShadowsMidtonesHighlights(
        Vector4 shadows,
        Vector4 midtones,
        Vector4 highlights
    ) => (ConvertWheel(shadows), ConvertWheel(midtones), ConvertWheel(highlights));

    /// <summary>
    /// Combines the settings for split toning. The colors stay in sRGB; the balance is stored in the w component of the shadows.
    /// </summary>
    public static (Vector4 shadows, Vector4 highlights) PrepareSplitToning(Color shadows, Color highlights, float balance) =>
        (new(shadows.r, shadows.g, shadows.b, balance / 100f), new(highlights.r, highlights.g, highlights.b, 0f));

    static Vector3 ChromaticityToLMS(float x, float y)
    {
        float cieX = x / y;
        float cieZ = (1f - x - y) / y;
        return new(
            0.7328f * cieX + 0.4296f - 0.1624f * cieZ,
            -0.7036f * cieX + 1.6975f + 0.0061f * cieZ,
            0.003f * cieX + 0.0136f + 0.9834f * cieZ
        );
    }

    /// <summary>
    /// Converts a color wheel setting. Positive offsets are scaled by four, so that brightening and darkening appear equally
    /// strong.
    /// </summary>
    static Vector4 ConvertWheel(Vector4 setting)
    {
        float offset = setting.w * (setting.w < 0f ? 1f : 4f);
        return Vector3.Max(ToLinear(setting) + Vector3.one * offset, default);
    }

    static Vector3 ToLinear(Vector4 setting) =>
        new(Mathf.GammaToLinear(setting.x), Mathf.GammaToLinear(setting.y), Mathf.GammaToLinear(setting.z));

    static Vector3 RemoveLuminance(Vector3 color) => color - Vector3.one * Luminance(color);
}
