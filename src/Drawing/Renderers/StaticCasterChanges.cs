namespace Engine.Rendering;

/// <summary>
/// Records the positions that static shadow casters have left because they moved, changed or were removed. A cached shadow map
/// still contains their shadows there.
/// </summary>
public static class StaticCasterChanges
{
    /// <summary>The number of frames for which a position is stored.</summary>
    const int MaxAge = 30;

    static readonly Queue<Change> changes = [];

    internal static void Add(in Bounds bounds, int movedFrame)
    {
        int frame = Time.frameCount;
        while (changes.TryPeek(out Change oldestChange) && oldestChange.ChangeFrame < frame - MaxAge)
            changes.Dequeue();
        changes.Enqueue(new(bounds, movedFrame, frame));
    }

    /// <summary>
    /// Returns whether a shadow map of static casters is out of date, because a caster in its area has changed since the given
    /// frame. If the frame is more than <see cref="MaxAge"/> frames ago, this is unknown, and the result is true.
    /// </summary>
    public static bool AnyIn(in ShadowSplitData area, int drawnFrame)
    {
        if (drawnFrame < Time.frameCount - MaxAge)
            return true;
        foreach (Change change in changes)
            if (
                change.ChangeFrame > drawnFrame
                && drawnFrame - change.MovedFrame >= ShadowDrawingSettings.DefaultStaticAfterFrames
                && FrustumPlanes.Intersects(area.cullingPlanes, change.Bounds)
            )
                return true;
        return false;
    }

    readonly record struct Change(Bounds Bounds, int MovedFrame, int ChangeFrame);
}
