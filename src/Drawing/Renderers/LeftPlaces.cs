namespace Engine.Rendering;

/// <summary>
/// Records the positions that static shadow casters have left because they moved, changed or were removed. A cached shadow map
/// still contains their shadows there.
/// </summary>
public static class LeftPlaces
{
    /// <summary>The number of frames for which a position is stored.</summary>
    const int Memory = 30;

    static readonly Queue<Place> places = [];

    internal static void Add(in Bounds box, int movedFrame)
    {
        int frame = Time.frameCount;
        while (places.TryPeek(out Place oldest) && oldest.LeftFrame < frame - Memory)
            places.Dequeue();
        places.Enqueue(new(box, movedFrame, frame));
    }

    /// <summary>
    /// Returns whether a shadow map of static casters is out of date, because a caster in its area has changed since the given
    /// frame.
    /// </summary>
    public static bool AreIn(in ShadowSplitData space, int drawnFrame)
    {
        if (drawnFrame < Time.frameCount - Memory)
            return true;
        foreach (Place place in places)
            if (
                place.LeftFrame > drawnFrame
                && drawnFrame - place.MovedFrame >= ShadowDrawingSettings.Rest
                && FrustumPlanes.Touches(space.cullingPlanes, place.Box)
            )
                return true;
        return false;
    }

    readonly record struct Place(Bounds Box, int MovedFrame, int LeftFrame);
}
