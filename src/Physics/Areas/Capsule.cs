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
            Vector3 segment = End - Start;
            return new((Start + End) * 0.5f, Vector3.Max(segment, -segment) + Vector3.one * (Radius * 2f));
        }
    }

    public bool Overlaps(in Capsule other)
    {
        float radiusSum = Radius + other.Radius;
        return GetSquaredDistance(other) <= radiusSum * radiusSum;
    }

    /// <summary>
    /// Returns whether the capsule overlaps a box that is centered on the origin. The parameters specify the line segment of
    /// the capsule in the space of the box.
    /// </summary>
    internal bool OverlapsBox(Vector3 start, Vector3 end, Vector3 halfSize)
    {
        // The distance to the box has a single minimum along the segment, so bisection finds it.
        Vector3 segment = end - start;
        float low = 0f,
            high = 1f;
        for (int i = 0; i < 24; i++)
        {
            float middle = (low + high) * 0.5f;
            Vector3 offset = GetOffsetToBox(start + segment * middle, halfSize);
            if (offset.sqrMagnitude <= Radius * Radius)
                return true;
            if (Vector3.Dot(offset, segment) < 0f)
                low = middle;
            else
                high = middle;
        }
        return false;
    }

    /// <summary>
    /// Returns whether a ray hits the capsule, and at which distance. A ray that starts inside does not hit it.
    /// </summary>
    internal bool Raycast(Ray ray, out float distance)
    {
        // Measure from the point on the ray that is closest to the center. Measured from a distant origin, small differences
        // would lose their precision.
        float closest = Vector3.Dot((Start + End) * 0.5f - ray.origin, ray.direction);
        Vector3 offset = ray.GetPoint(closest) - Start;
        Vector3 segment = End - Start;
        float squaredLength = segment.sqrMagnitude;
        float directionProjection = Vector3.Dot(segment, ray.direction);
        float offsetProjection = Vector3.Dot(segment, offset);
        float a = squaredLength - directionProjection * directionProjection;
        float b = squaredLength * Vector3.Dot(offset, ray.direction) - offsetProjection * directionProjection;
        float c = squaredLength * offset.sqrMagnitude - offsetProjection * offsetProjection - Radius * Radius * squaredLength;
        float segmentPosition = directionProjection > 0f ? -1f : squaredLength + 1f;
        if (a > 1e-6f * squaredLength)
        {
            float root = b * b - a * c;
            distance = closest + (-b - MathF.Sqrt(root)) / a;
            if (!(root >= 0f))
                return false;
            segmentPosition = offsetProjection + (distance - closest) * directionProjection;
            if (segmentPosition >= 0f && segmentPosition <= squaredLength)
                return distance >= 0f;
        }
        // The ray misses the cylindrical part, so test the hemisphere at that end.
        Vector3 toEnd = segmentPosition < 0f ? offset : offset - segment;
        float nearest = -Vector3.Dot(toEnd, ray.direction);
        float discriminant = Radius * Radius - (toEnd + ray.direction * nearest).sqrMagnitude;
        distance = closest + nearest - MathF.Sqrt(discriminant);
        return discriminant >= 0f && distance >= 0f;
    }

    static Vector3 GetOffsetToBox(Vector3 point, Vector3 halfSize) =>
        point - Vector3.Max(Vector3.Min(point, halfSize), -halfSize);

    /// <summary>Returns the squared distance between the segments of two capsules.</summary>
    float GetSquaredDistance(in Capsule other)
    {
        Vector3 segment = End - Start,
            otherSegment = other.End - other.Start,
            offset = Start - other.Start;
        float a = segment.sqrMagnitude,
            b = Vector3.Dot(segment, otherSegment),
            c = otherSegment.sqrMagnitude,
            d = Vector3.Dot(segment, offset),
            e = Vector3.Dot(otherSegment, offset);
        float determinant = a * c - b * b;
        float s = determinant > 1e-6f * a * c ? Mathf.Clamp01((b * e - c * d) / determinant) : 0f;
        float t = c > 0f ? Mathf.Clamp01((b * s + e) / c) : 0f;
        s = a > 0f ? Mathf.Clamp01((b * t - d) / a) : 0f;
        return (offset + segment * s - otherSegment * t).sqrMagnitude;
    }
}
