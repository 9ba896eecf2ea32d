using System.Runtime.CompilerServices;

namespace Engine.Picking;

/// <summary>
/// A node of a bounding volume hierarchy: its bounds and the indices of its two children. In a leaf, a tree can store other data
/// instead of the indices.
/// </summary>
struct TreeNode
{
    public const int None = -1;

    public System.Numerics.Vector3 Min;
    public int Left;
    public System.Numerics.Vector3 Max;
    public int Right;

    public static System.Numerics.Vector3 Convert(Vector3 v) => new(v.x, v.y, v.z);
}

/// <summary>
/// A stack of nodes that a ray hits and that have not been visited yet, with the distance to each node. A balanced tree needs at
/// most one entry per level.
/// </summary>
[InlineArray(64)]
struct NodeStack
{
    (int Node, float EntryDistance) first;
}

/// <summary>A ray with precomputed values for fast intersection tests with boxes.</summary>
readonly struct BoxRay(Vector3 origin, Vector3 direction)
{
    readonly System.Numerics.Vector3 origin = TreeNode.Convert(origin);
    readonly System.Numerics.Vector3 inverseDirection = new(Invert(direction.x), Invert(direction.y), Invert(direction.z));

    /// <summary>
    /// Returns the distance at which the ray enters a box, 0 if the ray starts inside, or infinity if the ray does not reach
    /// the box within the maximum distance.
    /// </summary>
    public float GetEntryDistance(in TreeNode node, float maxDistance)
    {
        System.Numerics.Vector3 first = (node.Min - origin) * inverseDirection;
        System.Numerics.Vector3 second = (node.Max - origin) * inverseDirection;
        var near = System.Numerics.Vector3.Min(first, second);
        var far = System.Numerics.Vector3.Max(first, second);
        float entryDistance = MathF.Max(MathF.Max(near.X, near.Y), MathF.Max(near.Z, 0f));
        float exitDistance = MathF.Min(MathF.Min(far.X, far.Y), MathF.Min(far.Z, maxDistance));
        return entryDistance <= exitDistance ? entryDistance : float.PositiveInfinity;
    }

    /// <summary>
    /// Returns the nearest child of a node that the ray hits, or <see cref="TreeNode.None"/>. If the ray hits both children,
    /// the farther child is pushed onto the stack.
    /// </summary>
    public int Descend(ReadOnlySpan<TreeNode> nodes, in TreeNode node, float maxDistance, ref NodeStack stack, ref int count)
    {
        float left = GetEntryDistance(nodes[node.Left], maxDistance);
        float right = GetEntryDistance(nodes[node.Right], maxDistance);
        var (near, far, farDistance) = left <= right ? (node.Left, node.Right, right) : (node.Right, node.Left, left);
        if (!float.IsInfinity(farDistance))
            stack[count++] = (far, farDistance);
        return float.IsInfinity(MathF.Min(left, right)) ? TreeNode.None : near;
    }

    /// <summary>Returns the next node on the stack that is within the distance, or <see cref="TreeNode.None"/>.</summary>
    public static int Next(ref NodeStack stack, ref int count, float maxDistance)
    {
        while (count > 0)
            if (stack[--count] is var (node, entryDistance) && entryDistance <= maxDistance)
                return node;
        return TreeNode.None;
    }

    /// <summary>
    /// Returns the reciprocal of a direction component, limited to a finite value, because the product of infinity and zero
    /// would be NaN.
    /// </summary>
    static float Invert(float direction) => MathF.Abs(direction) > 1e-30f ? 1f / direction : 1e30f;
}
