using Engine;

namespace NimbraRenderer;

/// <summary>
/// The veil that darkens the scene behind the figures of a cut-in, and the outlines of these. A fade goes by the clock and not by frames,
/// so it goes on while the game stands still.
/// </summary>
public static class CutinAsset
{
    /// <summary>As the end of a fade: at once. As its beginning: where the last one ends.</summary>
    const float Now = -1f;

    public static bool enable = true;

    /// <summary>How dense the veil becomes.</summary>
    public static float fadeAlpha;
    public static double fadeTimeEnd;
    public static double fadeTimeStart;
    public static float srcFadeAlpha;

    public static Color outlineColor;
    public static float outlineScale;
    public static float outlineIntensity;

    /// <summary>Figures are drawn with the outlines of their own shaders, which know what is cut out of them.</summary>
    public static bool isAlphaClip;

    /// <summary>How dense the veil is at the moment.</summary>
    public static float VeilAlpha
    {
        get
        {
            double now = Time.unscaledTime;
            return now < fadeTimeEnd
                ? Mathf.Lerp(srcFadeAlpha, fadeAlpha, (float)((now - fadeTimeStart) / (fadeTimeEnd - fadeTimeStart)))
                : fadeAlpha;
        }
    }

    /// <summary>Lets the veil become as dense as <paramref name="dst"/> within so many seconds.</summary>
    /// <param name="src">Where it begins; -1 is where the last fade was to end.</param>
    public static void LerpFadeAlpha(float dt, float dst, float src)
    {
        srcFadeAlpha = src == Now ? fadeAlpha : src;
        fadeAlpha = dst;
        fadeTimeStart = Time.unscaledTime;
        fadeTimeEnd = dt > 0f ? fadeTimeStart + dt : Now;
    }
}
