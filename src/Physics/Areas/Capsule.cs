using System.Runtime.CompilerServices;

namespace Engine.Picking;

/// <summary>A capsule in world space: all points within a radius around a line segment.</summary>
public readonly record struct Capsule(Vector3 Start, Vector3 End, float Radius)
{
    internal Bounds Bounds
    {
        // A separate method, because the JIT compiler does not inline this arithmetic into large methods.
        [MethodImpl(MethodImplOptions.NoInlining)]
        get
        {
            Vector3 way = End - Start;
            return new((Start + End) * 0.5f, Vector3.Max(way, -way) + Vector3.one * (Radius * 2f));
        }
    }

    public bool Touches(in Capsule other)
    {
        float reach = Radius + other.Radius;
        return Gap(other) <= reach * reach;
    }

    /// <summary>
    /// Returns whether the capsule overlaps a box that is centered on the origin. The segment is given in the space of the box.
    /// </summary>
    internal bool ReachesBox(Vector3 start, Vector3 end, Vector3 halfSize)
    {
        // The distance to the box has a single minimum along the segment, so bisection finds it.
        Vector3 way = end - start;
        float low = 0f,
            high = 1f;
        for (int i = 0; i < 24; i++)
        {
            float middle = (low + high) * 0.5f;
            Vector3 gap = GapToBox(start + way * middle, halfSize);
            if (gap.sqrMagnitude <= Radius * Radius)
                return true;
            if (Vector3.Dot(gap, way) < 0f)
                low = middle;
            else
                high = middle;
        }
        return false;
    }

    /// <summary>Returns the distance at which a ray enters the capsule. A ray that starts inside does not hit it.</summary>
    internal bool Raycast(Ray ray, out float distance)
    {
        // Measure from the point on the ray that is closest to the center. Measured from a distant origin, small differences
        // would lose their precision.
        float near = Vector3.Dot((Start + End) * 0.5f - ray.origin, ray.direction);
        Vector3 from = ray.GetPoint(near) - Start;
        Vector3 way = End - Start;
        float length = way.sqrMagnitude;
        float along = Vector3.Dot(way, ray.direction);
        float start = Vector3.Dot(way, from);
        float a = length - along * along;
        float b = length * Vector3.Dot(from, ray.direction) - start * along;
        float c = length * from.sqrMagnitude - start * start - Radius * Radius * length;
        float at = along > 0f ? -1f : length + 1f;
        if (a > 1e-6f * length)
        {
            float root = b * b - a * c;
            distance = near + (-b - MathF.Sqrt(root)) / a;
            if (!(root >= 0f))
                return false;
            at = start + (distance - near) * along;
            if (at >= 0f && at <= length)
                return distance >= 0f;
        }
        // The ray misses the cylindrical part, so test the hemisphere at that end.
        Vector3 toEnd = at < 0f ? from : from - way;
        float nearest = -Vector3.Dot(toEnd, ray.direction);
        float rest = Radius * Radius - (toEnd + ray.direction * nearest).sqrMagnitude;
        distance = near + nearest - MathF.Sqrt(rest);
        return rest >= 0f && distance >= 0f;
    }

    static Vector3 GapToBox(Vector3 point, Vector3 halfSize) => point - Vector3.Max(Vector3.Min(point, halfSize), -halfSize);

    /// <summary>Returns the squared distance between the segments of two capsules.</summary>
    float Gap(in Capsule other)
    {
        Vector3 way = End - Start,
            otherWay = other.End - other.Start,
            between = Start - other.Start;
        float a = way.sqrMagnitude,
            b = Vector3.Dot(way, otherWay),
            c = otherWay.sqrMagnitude,
            d = Vector3.Dot(way, between),
            e = Vector3.Dot(otherWay, between);
        float area = a * c - b * b;
        float s = area > 1e-6f * a * c ? Mathf.Clamp01((b * e - c * d) / area) : 0f;
        float t = c > 0f ? Mathf.Clamp01((b * s + e) / c) : 0f;
        s = a > 0f ? Mathf.Clamp01((b * t - d) / a) : 0f;
        return (between + way * s - otherWay * t).sqrMagnitude;
    }
}
