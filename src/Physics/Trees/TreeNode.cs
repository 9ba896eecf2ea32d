using System.Numerics;

namespace Engine.Picking;

/// <summary>A box and what is in it: two further nodes, or something of the tree's own.</summary>
struct TreeNode
{
    public System.Numerics.Vector3 Min;
    public int Left;
    public System.Numerics.Vector3 Max;
    public int Right;

    public static System.Numerics.Vector3 Convert(Vector3 v) => new(v.x, v.y, v.z);
}

/// <summary>A ray prepared for many boxes.</summary>
readonly struct BoxRay(Vector3 origin, Vector3 direction)
{
    readonly System.Numerics.Vector3 origin = TreeNode.Convert(origin);
    readonly System.Numerics.Vector3 inverse = new(Invert(direction.x), Invert(direction.y), Invert(direction.z));

    /// <summary>How far along the ray the box begins, 0 when the ray begins in it; infinite when it is missed or too far.</summary>
    public float Enter(in TreeNode node, float length)
    {
        var first = (node.Min - origin) * inverse;
        var second = (node.Max - origin) * inverse;
        var near = System.Numerics.Vector3.Min(first, second);
        var far = System.Numerics.Vector3.Max(first, second);
        float enter = MathF.Max(MathF.Max(near.X, near.Y), MathF.Max(near.Z, 0f));
        float leave = MathF.Min(MathF.Min(far.X, far.Y), MathF.Min(far.Z, length));
        return enter <= leave ? enter : float.PositiveInfinity;
    }

    /// <summary>A huge number in place of an infinite one, which times 0 would be none.</summary>
    static float Invert(float direction) => MathF.Abs(direction) > 1e-30f ? 1f / direction : 1e30f;
}
