using Engine;

namespace NimbraRenderer.RVT;

/// <summary>In which form the graphics device has a page table.</summary>
[ScriptApi]
public enum PageTableType
{
    /// <summary>All of it.</summary>
    Direct = 0,

    /// <summary>The windows of a <see cref="NimbraRenderer.RVT.ClipMap"/>, for land with so many pages that the whole would be large.</summary>
    ClipMap = 1,

    /// <summary>Nothing adapts yet: it is <see cref="Direct"/>.</summary>
    Adaptive = 2,
}

/// <summary>
/// A window of pages around the camera for each level but the coarsest, which covers all. Each is twice as wide as the one before it. An
/// open world asks for no other pages than these.
/// </summary>
public static class ClipMap
{
    /// <summary>How many pages a window has along a side. content/shaders/include/GroundTiles.glsl knows it too.</summary>
    public const int Side = 8;

    /// <summary>Where the window of a level begins, in pages of that level.</summary>
    /// <param name="center">Where the camera is, in pages of level 0.</param>
    public static int FirstPage(int center, int level) => (center + (1 << level >> 1) >> level) - Side / 2;
}
