using Engine;

namespace NimbraRenderer;

/// <summary>How the picture is darkened behind figures that step forward.</summary>
public static class CutinAsset
{
    public static bool enable = true;

    /// <summary>How dark it is, or gets when a fade is under way: from 0 to 1.</summary>
    public static float fadeAlpha;

    /// <summary>When the fade ends, by the clock; -1 for no fade.</summary>
    public static float fadeTimeEnd;
    public static float fadeTimeStart;
    public static float srcFadeAlpha;

    /// <summary>Darkens the picture, or takes that back.</summary>
    /// <param name="dt">In so many seconds; at once with 0.</param>
    /// <param name="dst">How dark it gets, from 0 to 1.</param>
    /// <param name="src">How dark it is at the beginning; -1 for as dark as it was to get last.</param>
    public static void LerpFadeAlpha(float dt, float dst, float src)
    {
        srcFadeAlpha = src == -1f ? fadeAlpha : src;
        fadeAlpha = dst;
        fadeTimeStart = (float)Time.unscaledTime;
        fadeTimeEnd = dt > 0f ? fadeTimeStart + dt : -1f;
    }
}
