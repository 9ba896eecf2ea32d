using Engine;

namespace NimbraRenderer.RVT;

/// <summary>The GPU format of a page table.</summary>
[ScriptApi]
public enum PageTableType
{
    /// <summary>The complete table.</summary>
    Direct = 0,

    /// <summary>
    /// A <see cref="NimbraRenderer.RVT.ClipMap"/>, for terrain with so many pages that a complete table would be large.
    /// </summary>
    ClipMap = 1,

    /// <summary>Not implemented; the same as <see cref="Direct"/>.</summary>
    Adaptive = 2,
}

/// <summary>
/// Calculates the windows of a clipmap. Each level except the coarsest one has a window of pages around the camera, twice as wide
/// as in the previous level. Open worlds only request pages in these windows.
/// </summary>
public static class ClipMap
{
    /// <summary>
    /// The side length of a window in pages. The same value is defined in content/shaders/include/GroundTiles.glsl.
    /// </summary>
    public const int WindowSize = 8;

    /// <summary>Returns the x or z coordinate of the first page in a window, in pages of the given level.</summary>
    /// <param name="center">The x or z coordinate of the camera in pages of level 0.</param>
    public static int GetFirstPage(int center, int level) => (center + (1 << level >> 1) >> level) - WindowSize / 2;
}
