using Engine;

namespace SampleScene.Characters;

/// <summary>
/// A shape as a signed distance function: negative inside, and approximately the distance to the surface outside. Such shapes
/// can be blended without seams.
/// </summary>
delegate float SignedDistance(Vector3 point);

static class DistanceFunctions
{
    public static SignedDistance Sphere(Vector3 center, float radius) => p => (p - center).magnitude - radius;

    public static SignedDistance Ellipsoid(Vector3 center, Vector3 radii, Quaternion? rotation = null)
    {
        var inverseRotation = Quaternion.Inverse(rotation ?? Quaternion.identity);
        Vector3 inverse = new(1f / radii.x, 1f / radii.y, 1f / radii.z);
        float smallest = MathF.Min(radii.x, MathF.Min(radii.y, radii.z));
        return p =>
        {
            var q = Vector3.Scale(inverseRotation * (p - center), inverse);
            float length = q.magnitude;
            float slope = Vector3.Scale(q, inverse).magnitude;
            return slope < 1e-6f ? -smallest : length * (length - 1f) / slope;
        };
    }

    /// <summary>Returns a rod with round ends, whose radius changes from one end to the other.</summary>
    public static SignedDistance Capsule(Vector3 start, Vector3 end, float startRadius, float endRadius)
    {
        Vector3 axis = end - start;
        float inverseSquare = 1f / axis.sqrMagnitude;
        return p =>
        {
            float fraction = Math.Clamp(Vector3.Dot(p - start, axis) * inverseSquare, 0f, 1f);
            return (p - start - axis * fraction).magnitude - (startRadius + (endRadius - startRadius) * fraction);
        };
    }

    /// <summary>Returns a shape and its mirror image on the other side of the character.</summary>
    public static SignedDistance Mirror(SignedDistance right) => p => right(new(MathF.Abs(p.x), p.y, p.z));

    /// <summary>Returns the union of shapes, which are blended over the given width where they meet.</summary>
    public static SignedDistance Blend(float width, params SignedDistance[] shapes) =>
        p =>
        {
            float sum = shapes[0](p);
            for (int i = 1; i < shapes.Length; i++)
                sum = SmoothMinimum(sum, shapes[i](p), width);
            return sum;
        };

    /// <summary>Returns the first shape without the second one. The edge is rounded over the given width.</summary>
    public static SignedDistance Subtract(SignedDistance shape, SignedDistance removed, float width = 0.002f) =>
        p => -SmoothMinimum(-shape(p), removed(p), width);

    /// <summary>Returns the intersection of two shapes. The edge is rounded over the given width.</summary>
    public static SignedDistance Intersect(SignedDistance a, SignedDistance b, float width = 0.002f) =>
        p => -SmoothMinimum(-a(p), -b(p), width);

    public static SignedDistance Inflate(SignedDistance shape, float distance) => p => shape(p) - distance;

    /// <summary>Returns the half-space in front of a plane through a point with the given normal.</summary>
    public static SignedDistance HalfSpace(Vector3 point, Vector3 direction)
    {
        Vector3 unit = direction.normalized;
        return p => Vector3.Dot(point - p, unit);
    }

    public static float SmoothMinimum(float a, float b, float width)
    {
        float h = MathF.Max(width - MathF.Abs(a - b), 0f) / width;
        return MathF.Min(a, b) - h * h * width * 0.25f;
    }

    /// <summary>Returns the normal of the surface nearest to a position.</summary>
    public static Vector3 GetNormal(this SignedDistance shape, Vector3 p)
    {
        const float Step = 0.0007f;
        return new Vector3(
            shape(new(p.x + Step, p.y, p.z)) - shape(new(p.x - Step, p.y, p.z)),
            shape(new(p.x, p.y + Step, p.z)) - shape(new(p.x, p.y - Step, p.z)),
            shape(new(p.x, p.y, p.z + Step)) - shape(new(p.x, p.y, p.z - Step))
        ).normalized;
    }
}
