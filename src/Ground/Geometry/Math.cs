using Engine;
using Engine.Rendering;

namespace NimbraRenderer.RVT;

/// <summary>What the trees, volumes and page tables of the ground reckon with.</summary>
public static class Math
{
    public enum FrustumPlane
    {
        kPlaneFrustumLeft = 0,
        kPlaneFrustumRight = 1,
        kPlaneFrustumBottom = 2,
        kPlaneFrustumTop = 3,
        kPlaneFrustumNear = 4,
        kPlaneFrustumFar = 5,
        kPlaneFrustumNum = 6,
    }

    /// <summary>The planes around what a view-projection matrix shows, in the order of <see cref="FrustumPlane"/>, facing inward.</summary>
    public static FrustumPlanes CalcuateFrustum(in Matrix4x4 finalMatrix) => FrustumPlanes.From(finalMatrix);

    public static void NormalizeUnsafe(ref Plane plane)
    {
        float scale = 1f / plane.normal.magnitude;
        plane = new(plane.normal * scale, plane.distance * scale);
    }

    /// <summary>Whether two rectangles share an area. Those that only touch do not.</summary>
    public static bool isOBBOverlap(in OBB o1, in OBB o2)
    {
        var (a1, b1) = o1.Axes;
        var (a2, b2) = o2.Axes;
        Vector2 h1 = o1.size * 0.5f;
        Vector2 h2 = o2.size * 0.5f;
        Vector2 apart = o1.pivot - o2.pivot;
        return !(IsBetween(a1) || IsBetween(b1) || IsBetween(a2) || IsBetween(b2));

        bool IsBetween(Vector2 axis) =>
            h1.x * MathF.Abs(Vector2.Dot(a1, axis))
                + h1.y * MathF.Abs(Vector2.Dot(b1, axis))
                + h2.x * MathF.Abs(Vector2.Dot(a2, axis))
                + h2.y * MathF.Abs(Vector2.Dot(b2, axis))
            <= MathF.Abs(Vector2.Dot(apart, axis));
    }

    /// <summary>Moves each of the lower 16 bits to twice its place: two numbers interleaved are a place in Morton order.</summary>
    public static uint MortonCode2(uint x)
    {
        x &= 0xFFFF;
        x = (x | x << 8) & 0x00FF00FF;
        x = (x | x << 4) & 0x0F0F0F0F;
        x = (x | x << 2) & 0x33333333;
        return (x | x << 1) & 0x55555555;
    }

    /// <summary>Takes the even bits together again.</summary>
    public static uint ReverseMortonCode2(uint x)
    {
        x &= 0x55555555;
        x = (x | x >> 1) & 0x33333333;
        x = (x | x >> 2) & 0x0F0F0F0F;
        x = (x | x >> 4) & 0x00FF00FF;
        return (x | x >> 8) & 0x0000FFFF;
    }

    /// <summary>Spreads what differs between two numbers over all bits.</summary>
    public static uint MurmurFinalize32(uint Hash)
    {
        Hash = (Hash ^ Hash >> 16) * 0x85EBCA6B;
        Hash = (Hash ^ Hash >> 13) * 0xC2B2AE35;
        return Hash ^ Hash >> 16;
    }

    /// <inheritdoc cref="MurmurFinalize32"/>
    public static ulong MurmurFinalize64(ulong Hash)
    {
        Hash = (Hash ^ Hash >> 33) * 0xFF51AFD7ED558CCD;
        Hash = (Hash ^ Hash >> 33) * 0xC4CEB9FE1A85EC53;
        return Hash ^ Hash >> 33;
    }
}
