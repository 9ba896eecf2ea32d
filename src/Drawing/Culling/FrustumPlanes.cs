using System.Runtime.CompilerServices;

namespace Engine.Rendering;

/// <summary>The six planes of a view frustum, which face inward: left, right, bottom, top, near, far.</summary>
[InlineArray(6)]
public struct FrustumPlanes
{
    Plane first;

    /// <summary>Extracts the planes from a view-projection matrix whose clip space depth ranges from -w to w.</summary>
    public static FrustumPlanes From(in Matrix4x4 viewProjection)
    {
        Vector4 x = viewProjection.GetRow(0);
        Vector4 y = viewProjection.GetRow(1);
        Vector4 z = viewProjection.GetRow(2);
        Vector4 w = viewProjection.GetRow(3);
        FrustumPlanes planes = default;
        planes[0] = Normalize(w + x);
        planes[1] = Normalize(w - x);
        planes[2] = Normalize(w + y);
        planes[3] = Normalize(w - y);
        planes[4] = Normalize(w + z);
        planes[5] = Normalize(w - z);
        return planes;
    }

    public static FrustumPlanes FromBounds(in Bounds bounds)
    {
        Vector3 min = bounds.min;
        Vector3 max = bounds.max;
        FrustumPlanes planes = default;
        planes[0] = new(Vector3.right, -min.x);
        planes[1] = new(Vector3.left, max.x);
        planes[2] = new(Vector3.up, -min.y);
        planes[3] = new(Vector3.down, max.y);
        planes[4] = new(Vector3.forward, -min.z);
        planes[5] = new(Vector3.back, max.z);
        return planes;
    }

    /// <summary>Returns false if the box is entirely behind one of the planes, otherwise true.</summary>
    public static bool Intersects(ReadOnlySpan<Plane> planes, in Bounds bounds)
    {
        foreach (ref readonly Plane plane in planes)
        {
            Vector3 n = plane.normal;
            float radius =
                MathF.Abs(n.x) * bounds.extents.x + MathF.Abs(n.y) * bounds.extents.y + MathF.Abs(n.z) * bounds.extents.z;
            if (plane.GetDistanceToPoint(bounds.center) + radius < 0f)
                return false;
        }
        return true;
    }

    /// <summary>
    /// Normalizes a plane. If a degenerate projection results in a plane without a direction, the plane lets everything pass.
    /// </summary>
    static Plane Normalize(Vector4 v)
    {
        float length = ((Vector3)v).magnitude;
        return length > 1e-12f ? new(v / length, v.w / length) : new(default, 1f);
    }
}
