namespace NimbraRenderer.RVT;

/// <summary>How the graphics device finds a page.</summary>
public enum PageTableType
{
    /// <summary>A texture with an entry for each page.</summary>
    Direct = 0,

    /// <summary>A few entries of each level around the camera, for ground that is too large for all.</summary>
    ClipMap = 1,
    Adaptive = 2,
}
