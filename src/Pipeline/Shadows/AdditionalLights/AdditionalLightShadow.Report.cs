/*
 * Logs messages when the shadowed additional lights need more tiles or texture area than their
 * shadow map offers. Setup calls ReportLimits after the layout step, when the static lists of
 * requests and slices are filled and the tiles have their final sizes. ReportLimits totals the
 * requests, returns early if nothing was removed or scaled down or if the same totals were
 * reported before, and otherwise logs each limit that was hit. It ends with ReportSmallTiles,
 * which checks the sizes of the placed tiles.
 */
using Engine;

namespace NimbraRenderer;

// Logs if there are too many lights for the shadow map, once for each combination of lights.
public static partial class AdditionalLightShadow
{
    /// <summary>The values that determine the required space in the shadow map.</summary>
    internal readonly record struct Configuration(
        int AtlasSize,
        int MaxTiles,
        int LightCount,
        int PointLightCount,
        int SoftShadowCount,
        long TexelCount
    );

    static void ReportLimits(NBRPRenderingData frame, int divisor)
    {
        ShadowData settings = frame.shadowData;
        // The budget is new in each call, so the loop below offers it the requests from the start,
        // in their sorted order.
        var budget = new ShadowMapBudget(settings);
        int size = settings.additionalLightsShadowmapWidth;
        var (pointLightCount, softShadowCount, requestedTiles, removedTiles, texelCount) = (0, 0, 0, 0, 0L);
        for (int i = 0; i < requests.Count; i++)
        {
            Request request = requests[i];
            pointLightCount += request.TileCount == PointLightFaces ? 1 : 0;
            softShadowCount += request.IsSoft ? 1 : 0;
            requestedTiles += request.TileCount;
            // A light counts with all its tiles or none: a point light that gets no reservation
            // adds 6.
            removedTiles += budget.TryReserve(i) ? 0 : request.TileCount;
            texelCount += request.TexelCount;
        }
        int maxTiles = Math.Min(MaxSlices, settings.maxShadowSlicesCount);
        // Add runs only if tiles were removed or the divisor is at least 2, so other frames record
        // nothing. It returns false for a known configuration, which stops the messages from
        // repeating in each frame. The key holds totals, not lights: a different set of lights
        // with equal totals logs nothing.
        if (
            removedTiles == 0 && divisor < 2
            || !settings.reportedConfigurations.Add(
                new(size, maxTiles, requests.Count, pointLightCount, softShadowCount, texelCount)
            )
        )
            return;
        if (removedTiles > 0)
            Debug.LogWarning(
                $"Too many additional punctual lights shadows to look good, NBRP removed {removedTiles} shadow maps to make the others fit "
                    + "in the shadow atlas. To avoid this, increase shadow atlas size, remove some shadowed lights, replace soft "
                    + "shadows by hard shadows ; or replace point lights by spot lights"
            );
        // Compares only the number of tiles, not their area. With a limit of 32, five point lights
        // and two spot lights still fit (5 * 6 + 2 = 32), but a third spot light makes 33.
        if (requestedTiles > maxTiles)
            Debug.Log(
                "There are too many shadowed additional punctual lights active at the same time, NBRP will not render all the "
                    + "shadows. To ensure all shadows are rendered, reduce the number of shadowed additional lights in the scene ; "
                    + "make sure they are not active at the same time ; or replace point lights by spot lights (spot lights use less "
                    + "shadow maps than point lights)."
            );
        // The divisor starts at 1 and is doubled until the tiles fit, so 2 is the smallest
        // reduction.
        if (divisor >= 2)
            Debug.Log(
                $"Reduced additional punctual light shadows resolution by {divisor} to make {slices.Count} shadow maps fit in the "
                    + $"{size}x{size} shadow atlas. To avoid this, increase shadow atlas size, decrease big shadow resolutions, or "
                    + "reduce the number of shadow maps active in the same frame"
            );
        ReportSmallTiles(frame.lightData, divisor);
    }

    static void ReportSmallTiles(LightData lights, int divisor)
    {
        var (isTooSmall, isTooSmallForPoint, isTooSmallForSoftPoint) = (false, false, false);
        foreach (ref readonly ShadowSlice slice in Slices)
        {
            // This is the side length after the division, not the requested one, so the layout
            // must have run before.
            int size = slice.Data.resolution;
            bool isPoint = lights.visibleLights[slice.LightIndex].lightType == LightType.Point;
            // A tile of exactly the minimum size passes here, but the two tests for point lights
            // use <= and reject it.
            isTooSmall |= size < (slice.IsSoft ? MinSoftTileSize : MinHardTileSize);
            isTooSmallForPoint |= isPoint && size <= MinHardTileSize;
            isTooSmallForSoftPoint |= isPoint && slice.IsSoft && size <= MinSoftTileSize;
        }
        if (isTooSmall)
            Debug.LogWarning(
                $"Too many additional punctual lights shadows. NBRP tried reducing shadow resolutions by {divisor} but it was still too "
                    + "much. Increase shadow atlas size, decrease big shadow resolutions, or reduce the number of shadow maps active in "
                    + $"the same frame (currently was {slices.Count})."
            );
        if (isTooSmallForPoint)
            Debug.LogWarning(
                "Too many additional punctual lights shadows, increase shadow atlas size or remove some shadowed lights"
            );
        if (isTooSmallForSoftPoint)
            Debug.LogWarning(
                "Too many additional punctual lights shadows to use Soft Shadows. Increase shadow atlas size, remove some shadowed "
                    + "lights or use Hard Shadows."
            );
    }
}
