namespace Engine.Rendering;

/// <summary>
/// A free or taken rectangle of an atlas. Taking a corner of a free one leaves two free parts: beside what was taken, and
/// above both.
/// </summary>
sealed class AtlasNode(int x, int y, int width, int height)
{
    AtlasNode? beside;
    AtlasNode? above;

    /// <summary>The corner of a rectangle of this size; null when there is no room for it.</summary>
    public (int X, int Y)? Take(int w, int h)
    {
        if (w > width || h > height)
            return null;
        if (beside is not null)
            return beside.Take(w, h) ?? above!.Take(w, h);
        beside = new(x + w, y, width - w, h);
        above = new(x, y + h, width, height - h);
        return (x, y);
    }
}
