namespace NimbraRenderer.RVT;

/// <summary>
/// A square part of the virtual texture. The side length doubles with each level. X and Z are measured in pages of level 0, so
/// they are multiples of the page's size.
/// </summary>
public readonly record struct TexturePage(int Level, int X, int Z)
{
    /// <summary>Gets the side length in pages of level 0.</summary>
    public int Size => 1 << Level;

    /// <summary>Returns the page of the given level, which must not be finer, that contains this page.</summary>
    public TexturePage GetContainingPage(int level) => new(level, X >> level << level, Z >> level << level);
}
