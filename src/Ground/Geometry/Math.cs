using Engine;
using Engine.Rendering;

namespace NimbraRenderer.RVT;

/// <summary>Math functions for the trees, volumes and page tables of the terrain.</summary>
public static class Math
{
    /// <summary>Returns the frustum planes of a view-projection matrix.</summary>
    public static FrustumPlanes CalcuateFrustum(in Matrix4x4 finalMatrix) => FrustumPlanes.From(finalMatrix);

    /// <summary>Returns whether two rectangles overlap. Rectangles that only touch do not.</summary>
    public static bool isOBBOverlap(in OBB o1, in OBB o2)
    {
        var (a1, b1) = o1.Axes;
        var (a2, b2) = o2.Axes;
        Vector2 h1 = o1.size * 0.5f;
        Vector2 h2 = o2.size * 0.5f;
        Vector2 distance = o1.pivot - o2.pivot;
        return !(IsSeparatingAxis(a1) || IsSeparatingAxis(b1) || IsSeparatingAxis(a2) || IsSeparatingAxis(b2));

        bool IsSeparatingAxis(Vector2 axis) =>
            h1.x * MathF.Abs(Vector2.Dot(a1, axis))
                + h1.y * MathF.Abs(Vector2.Dot(b1, axis))
                + h2.x * MathF.Abs(Vector2.Dot(a2, axis))
                + h2.y * MathF.Abs(Vector2.Dot(b2, axis))
            <= MathF.Abs(Vector2.Dot(distance, axis));
    }

    /// <summary>Spreads the lower 16 bits to the even bits. Two such numbers form a Morton code.</summary>
    public static uint MortonCode2(uint x)
    {
        x &= 0xFFFF;
        x = (x | x << 8) & 0x00FF00FF;
        x = (x | x << 4) & 0x0F0F0F0F;
        x = (x | x << 2) & 0x33333333;
        return (x | x << 1) & 0x55555555;
    }

    /// <summary>Extracts the even bits of a Morton code.</summary>
    public static uint ReverseMortonCode2(uint x)
    {
        x &= 0x55555555;
        x = (x | x >> 1) & 0x33333333;
        x = (x | x >> 2) & 0x0F0F0F0F;
        x = (x | x >> 4) & 0x00FF00FF;
        return (x | x >> 8) & 0x0000FFFF;
    }
}
