using System.Runtime.CompilerServices;

namespace Engine.Picking;

/// <summary>A box and what is in it: two further nodes, or something of the tree's own.</summary>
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
/// Nodes that a ray meets and that are yet to be looked at, with how far along it they begin: at most one for each level, of which
/// a level tree has few.
/// </summary>
[InlineArray(64)]
struct WaitingNodes
{
    (int Node, float Enter) first;
}

/// <summary>A ray prepared for many boxes.</summary>
readonly struct BoxRay(Vector3 origin, Vector3 direction)
{
    readonly System.Numerics.Vector3 origin = TreeNode.Convert(origin);
    readonly System.Numerics.Vector3 inverse = new(Invert(direction.x), Invert(direction.y), Invert(direction.z));

    /// <summary>How far along the ray the box begins, 0 when the ray begins in it; infinite when it is missed or too far.</summary>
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
    /// Goes on below a node with the nearer of its two halves and leaves the other one waiting; none when the ray meets neither.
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

    /// <summary>Takes the last node from those that wait which the ray still reaches.</summary>
    public static int Next(ref WaitingNodes waiting, ref int count, float length)
    {
        while (count > 0)
            if (waiting[--count] is var (node, enter) && enter <= length)
                return node;
        return TreeNode.None;
    }

    /// <summary>A huge number in place of an infinite one, which times 0 would be none.</summary>
    static float Invert(float direction) => MathF.Abs(direction) > 1e-30f ? 1f / direction : 1e30f;
}
