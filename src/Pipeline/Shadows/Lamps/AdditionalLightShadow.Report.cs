/*
 * Logs a message when the shadows of the lamps do not fit into the atlas at the size they ask for.
 * Setup calls Report once the tiles are laid out, before it finds their views. Report adds up the
 * requests and returns early if nothing was removed or reduced, or if the same sums were logged
 * before. Otherwise it logs one message for each problem and lets ReportSmallTiles check the sides
 * of the tiles given out.
 */
using Engine;

namespace NimbraRenderer;

// Logs if there are too many lights for the shadow map, once for each combination of lights.
public static partial class AdditionalLightShadow
{
    /// <summary>The values that determine the required space in the shadow map.</summary>
    internal readonly record struct Configuration(int AtlasSize, int MostTiles, int Lamps, int Points, int Soft, long Texels);

    /// <summary>
    /// Setup passes a scale of 1 when there are no tiles, so only removed requests can lead to a
    /// message then.
    /// </summary>
    static void Report(NBRPRenderingData frame, int scale)
    {
        ShadowData settings = frame.shadowData;
        var room = new Room(settings);
        int size = settings.additionalLightsShadowmapWidth;
        var (points, soft, wanted, removed, texels) = (0, 0, 0, 0, 0L);
        for (int i = 0; i < requests.Count; i++)
        {
            Request request = requests[i];
            points += request.Tiles == FacesOfPoint ? 1 : 0;
            soft += request.IsSoft ? 1 : 0;
            wanted += request.Tiles;
            // A request without room counts with all its tiles: one point light and one spot light
            // that are refused make 7.
            removed += room.TryTake(i) ? 0 : request.Tiles;
            texels += request.Texels;
        }
        // The lower limit holds. If maxShadowSlicesCount is 40, most is still 32, so six point
        // lights, which want 36 tiles, exceed it.
        int most = Math.Min(MaxSlices, settings.maxShadowSlicesCount);
        // A frame without removed or reduced shadows returns before Add, so it leaves no entry.
        // Add returns false for a Configuration with equal values, which keeps the messages from
        // being repeated every frame.
        if (removed == 0 && scale < 2 || !settings.reported.Add(new(size, most, requests.Count, points, soft, texels)))
            return;
        if (removed > 0)
            Debug.LogWarning(
                $"Too many additional punctual lights shadows to look good, NBRP removed {removed} shadow maps to make the others fit "
                    + "in the shadow atlas. To avoid this, increase shadow atlas size, remove some shadowed lights, replace soft "
                    + "shadows by hard shadows ; or replace point lights by spot lights"
            );
        if (wanted > most)
            Debug.Log(
                "There are too many shadowed additional punctual lights active at the same time, NBRP will not render all the "
                    + "shadows. To ensure all shadows are rendered, reduce the number of shadowed additional lights in the scene ; "
                    + "make sure they are not active at the same time ; or replace point lights by spot lights (spot lights use less "
                    + "shadow maps than point lights)."
            );
        if (scale >= 2)
            Debug.Log(
                $"Reduced additional punctual light shadows resolution by {scale} to make {slices.Count} shadow maps fit in the "
                    + $"{size}x{size} shadow atlas. To avoid this, increase shadow atlas size, decrease big shadow resolutions, or "
                    + "reduce the number of shadow maps active in the same frame"
            );
        ReportSmallTiles(frame.lightData, scale);
    }

    /// <summary>
    /// Reads the resolutions from the finished layout, so it must run after it. Without slices, it
    /// logs nothing.
    /// </summary>
    static void ReportSmallTiles(LightData lights, int scale)
    {
        var (isTooSmall, isTooSmallForPoint, isTooSmallForSoftPoint) = (false, false, false);
        foreach (ref readonly ShadowSlice slice in Slices)
        {
            int side = slice.Data.resolution;
            bool isPoint = lights.visibleLights[slice.Light].lightType == LightType.Point;
            // This test is strict, but those for point lights are not: a hard point light tile of
            // exactly SmallestHardTile sets only isTooSmallForPoint. A flag stays set once a tile
            // sets it, so many small tiles still give one message of each kind.
            isTooSmall |= side < (slice.IsSoft ? SmallestSoftTile : SmallestHardTile);
            isTooSmallForPoint |= isPoint && side <= SmallestHardTile;
            isTooSmallForSoftPoint |= isPoint && slice.IsSoft && side <= SmallestSoftTile;
        }
        if (isTooSmall)
            Debug.LogWarning(
                $"Too many additional punctual lights shadows. NBRP tried reducing shadow resolutions by {scale} but it was still too "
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
