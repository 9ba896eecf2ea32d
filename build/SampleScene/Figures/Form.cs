using Engine;

namespace SampleScene.Figures;

/// <summary>
/// A shape as a signed distance function: negative inside, and approximately the distance to the surface outside. Such shapes
/// can be blended without seams.
/// </summary>
delegate float Form(Vector3 point);

static class Forms
{
    public static Form Ball(Vector3 middle, float radius) => p => (p - middle).magnitude - radius;

    public static Form Ellipsoid(Vector3 middle, Vector3 radii, Quaternion? turn = null)
    {
        var back = Quaternion.Inverse(turn ?? Quaternion.identity);
        Vector3 inverse = new(1f / radii.x, 1f / radii.y, 1f / radii.z);
        float smallest = MathF.Min(radii.x, MathF.Min(radii.y, radii.z));
        return p =>
        {
            var q = Vector3.Scale(back * (p - middle), inverse);
            float length = q.magnitude;
            float slope = Vector3.Scale(q, inverse).magnitude;
            return slope < 1e-6f ? -smallest : length * (length - 1f) / slope;
        };
    }

    /// <summary>A rod with round ends, whose radius changes from one end to the other.</summary>
    public static Form Limb(Vector3 from, Vector3 to, float fromRadius, float toRadius)
    {
        Vector3 way = to - from;
        float square = 1f / way.sqrMagnitude;
        return p =>
        {
            float along = Math.Clamp(Vector3.Dot(p - from, way) * square, 0f, 1f);
            return (p - from - way * along).magnitude - (fromRadius + (toRadius - fromRadius) * along);
        };
    }

    /// <summary>The shape and its mirror image on the other side of the character.</summary>
    public static Form Mirrored(Form right) => p => right(new(MathF.Abs(p.x), p.y, p.z));

    /// <summary>The union of shapes, which are blended over the given width where they meet.</summary>
    public static Form Melt(float width, params Form[] forms) =>
        p =>
        {
            float sum = forms[0](p);
            for (int i = 1; i < forms.Length; i++)
                sum = Union(sum, forms[i](p), width);
            return sum;
        };

    /// <summary>The first shape without the second one.</summary>
    public static Form Cut(Form from, Form cut, float width = 0.002f) => p => -Union(-from(p), cut(p), width);

    /// <summary>The intersection of two shapes.</summary>
    public static Form Both(Form a, Form b, float width = 0.002f) => p => -Union(-a(p), -b(p), width);

    public static Form Grown(Form form, float by) => p => form(p) - by;

    /// <summary>The half-space behind a plane.</summary>
    public static Form Beyond(Vector3 point, Vector3 direction)
    {
        Vector3 unit = direction.normalized;
        return p => Vector3.Dot(point - p, unit);
    }

    public static float Union(float a, float b, float width)
    {
        float h = MathF.Max(width - MathF.Abs(a - b), 0f) / width;
        return MathF.Min(a, b) - h * h * width * 0.25f;
    }

    /// <summary>Returns the direction away from the surface.</summary>
    public static Vector3 Normal(this Form form, Vector3 p)
    {
        const float Step = 0.0007f;
        return new Vector3(
            form(new(p.x + Step, p.y, p.z)) - form(new(p.x - Step, p.y, p.z)),
            form(new(p.x, p.y + Step, p.z)) - form(new(p.x, p.y - Step, p.z)),
            form(new(p.x, p.y, p.z + Step)) - form(new(p.x, p.y, p.z - Step))
        ).normalized;
    }
}
