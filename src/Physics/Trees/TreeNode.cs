using System.Runtime.CompilerServices;

namespace Engine.Picking;

/// <summary>The bounds of a tree node with its two children. Trees can store other data in the leaves.</summary>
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
struct WaitingNodes
{
    (int Node, float Enter) first;
}

/// <summary>A ray with precomputed values for fast intersection tests with boxes.</summary>
readonly struct BoxRay(Vector3 origin, Vector3 direction)
{
    readonly System.Numerics.Vector3 origin = TreeNode.Convert(origin);
    readonly System.Numerics.Vector3 inverse = new(Invert(direction.x), Invert(direction.y), Invert(direction.z));

    /// <summary>
    /// Returns the distance at which the ray enters a box, 0 if it starts inside, or infinity if it does not reach the box.
    /// </summary>
    public float Enter(in TreeNode node, float length)
    {
        System.Numerics.Vector3 first = (node.Min - origin) * inverse;
        System.Numerics.Vector3 second = (node.Max - origin) * inverse;
        var near = System.Numerics.Vector3.Min(first, second);
        var far = System.Numerics.Vector3.Max(first, second);
        float enter = MathF.Max(MathF.Max(near.X, near.Y), MathF.Max(near.Z, 0f));
        float leave = MathF.Min(MathF.Min(far.X, far.Y), MathF.Min(far.Z, length));
        return enter <= leave ? enter : float.PositiveInfinity;
    }

    /// <summary>
    /// Returns the nearer child of a node that the ray hits, or none, and pushes the other child onto the stack if the ray hits
    /// both.
    /// </summary>
    public int Descend(ReadOnlySpan<TreeNode> nodes, in TreeNode node, float length, ref WaitingNodes waiting, ref int count)
    {
        float left = Enter(nodes[node.Left], length);
        float right = Enter(nodes[node.Right], length);
        var (near, far, late) = left <= right ? (node.Left, node.Right, right) : (node.Right, node.Left, left);
        if (!float.IsInfinity(late))
            waiting[count++] = (far, late);
        return float.IsInfinity(MathF.Min(left, right)) ? TreeNode.None : near;
    }

    /// <summary>Returns the next node on the stack that is within the distance, or none.</summary>
    public static int Next(ref WaitingNodes waiting, ref int count, float length)
    {
        while (count > 0)
            if (waiting[--count] is var (node, enter) && enter <= length)
                return node;
        return TreeNode.None;
    }

    /// <summary>Returns the reciprocal. It is limited to a finite value, because infinity times zero is not a number.</summary>
    static float Invert(float direction) => MathF.Abs(direction) > 1e-30f ? 1f / direction : 1e30f;
}
