using Engine;

namespace NimbraRenderer.RVT;

/// <summary>A node of a quadtree over the terrain.</summary>
public struct QuadTreeNode
{
    /// <summary>The bounds of the terrain in the node, in world space.</summary>
    public Bounds aabb;

    /// <summary>Whether the node contains terrain.</summary>
    public bool valid;
}
