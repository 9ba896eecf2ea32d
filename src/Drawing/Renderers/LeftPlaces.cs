namespace Engine.Rendering;

/// <summary>
/// Where things that cast shadows stood still until they moved, changed or went: a picture of shadows that is kept over frames shows theirs
/// there.
/// </summary>
public static class LeftPlaces
{
    /// <summary>For so many frames they are known.</summary>
    const int Memory = 30;

    static readonly Queue<Place> places = [];

    internal static void Add(in Bounds box, int movedFrame)
    {
        int frame = Time.frameCount;
        while (places.TryPeek(out Place oldest) && oldest.LeftFrame < frame - Memory)
            places.Dequeue();
        places.Enqueue(new(box, movedFrame, frame));
    }

    /// <summary>Whether a picture of what stood still in that frame shows the shadow of something that does so no longer.</summary>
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
