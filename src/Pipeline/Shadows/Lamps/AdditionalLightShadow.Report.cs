using Engine;

namespace NimbraRenderer;

// Tells whoever places lamps that there are too many for the texture, once for each number of tiles.
public static partial class AdditionalLightShadow
{
    static (int tiles, int removed, int scale) reported;
    static bool isShortageReported;

    static void Report(NBRPRenderingData frame, int removed, int scale)
    {
        if (removed == 0 && scale < 2 || reported == (slices.Count, removed, scale))
            return;
        reported = (slices.Count, removed, scale);
        int size = frame.shadowData.additionalLightsShadowmapWidth;
        if (removed > 0)
            Debug.LogWarning(
                $"Too many additional punctual lights shadows to look good, NBRP removed {removed} shadow maps to make the others fit "
                    + "in the shadow atlas. To avoid this, increase shadow atlas size, remove some shadowed lights, replace soft "
                    + "shadows by hard shadows ; or replace point lights by spot lights"
            );
        if (scale >= 2)
            Debug.Log(
                $"Reduced additional punctual light shadows resolution by {scale} to make {slices.Count} shadow maps fit in the "
                    + $"{size}x{size} shadow atlas. To avoid this, increase shadow atlas size, decrease big shadow resolutions, or "
                    + "reduce the number of shadow maps active in the same frame"
            );
    }

    /// <summary>Some lamps got no tile at all. As lamps come and go with the view, it is said only once.</summary>
    static void ReportShortage()
    {
        if (isShortageReported)
            return;
        isShortageReported = true;
        Debug.Log(
            "There are too many shadowed additional punctual lights active at the same time, NBRP will not render all the shadows. "
                + "To ensure all shadows are rendered, reduce the number of shadowed additional lights in the scene ; make sure they "
                + "are not active at the same time ; or replace point lights by spot lights (spot lights use less shadow maps than "
                + "point lights)."
        );
    }
}
