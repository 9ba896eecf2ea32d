namespace Engine.Rendering;

/// <summary>
/// A rectangle of a texture atlas. When space is allocated in the corner of a free rectangle, the remaining space is split into
/// two nodes: one to the right and one above.
/// </summary>
sealed class AtlasNode(int x, int y, int width, int height)
{
    AtlasNode? right;
    AtlasNode? above;

    /// <summary>Allocates a rectangle and returns its corner, or null if there is not enough space.</summary>
    public (int X, int Y)? Allocate(int w, int h)
    {
        if (w > width || h > height)
            return null;
        if (right is not null)
            return right.Allocate(w, h) ?? above!.Allocate(w, h);
        right = new(x + w, y, width - w, h);
        above = new(x, y + h, width, height - h);
        return (x, y);
    }
}
