using Engine;

namespace NimbraRenderer;

/// <summary>
/// The settings of cut-ins: the veil that darkens the scene behind the characters, and their outlines. Fades use the unscaled
/// time, so they continue while the game is paused.
/// </summary>
public static class CutinAsset
{
    /// <summary>
    /// A special value. In <see cref="fadeTimeEnd"/>, it means that no fade is active. As the initial opacity of a new fade, it
    /// means that the fade starts at the target of the previous fade.
    /// </summary>
    const float Unset = -1f;

    public static bool enable = true;

    /// <summary>The target opacity of the veil.</summary>
    public static float fadeAlpha;
    public static double fadeTimeEnd;
    public static double fadeTimeStart;
    public static float srcFadeAlpha;

    public static Color outlineColor;
    public static float outlineScale;
    public static float outlineIntensity;

    /// <summary>Whether characters are drawn with the outline pass of their own shaders, which supports alpha clipping.</summary>
    public static bool isAlphaClip;

    /// <summary>Gets the current opacity of the veil.</summary>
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

    /// <summary>Fades the opacity of the veil to <paramref name="dst"/> within <paramref name="dt"/> seconds.</summary>
    /// <param name="src">The initial opacity. -1 starts at the target of the previous fade.</param>
    public static void LerpFadeAlpha(float dt, float dst, float src)
    {
        srcFadeAlpha = src == Unset ? fadeAlpha : src;
        fadeAlpha = dst;
        fadeTimeStart = Time.unscaledTime;
        fadeTimeEnd = dt > 0f ? fadeTimeStart + dt : Unset;
    }
}
