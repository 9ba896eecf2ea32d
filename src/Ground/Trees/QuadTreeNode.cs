using Engine;

namespace NimbraRenderer.RVT;

/// <summary>A square of ground: one leaf, or four smaller squares.</summary>
public struct QuadTreeNode
{
    /// <summary>Around the ground there, in the world.</summary>
    public Bounds aabb;

    /// <summary>The first of the four squares in it; -1 for a leaf.</summary>
    public int childIdx;

    /// <summary>The number of the leaf; -1 for any other.</summary>
    public int valueIdx;

    /// <summary>There is ground in it.</summary>
    public bool valid;
}
