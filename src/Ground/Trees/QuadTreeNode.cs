using Engine;

namespace NimbraRenderer.RVT;

/// <summary>A square of ground: a leaf, or four smaller squares.</summary>
public struct QuadTreeNode
{
    /// <summary>Around the ground there, in the world.</summary>
    public Bounds aabb;

    /// <summary>There is ground in it.</summary>
    public bool valid;
}
