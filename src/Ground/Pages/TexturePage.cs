namespace NimbraRenderer.RVT;

/// <summary>
/// A square piece of the ground. Those of level 0 are the smallest, each further level has twice their size. X and Z count level 0
/// pages, so that they are multiples of the page's own size.
/// </summary>
public readonly record struct TexturePage(int Level, int X, int Z)
{
    /// <summary>How many level 0 pages it covers along a side.</summary>
    public int Size => 1 << Level;

    /// <summary>The page of a level that this one lies in.</summary>
    public TexturePage Within(int level) => new(level, X >> level << level, Z >> level << level);
}
