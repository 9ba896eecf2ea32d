using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// A plane that consists of the points p with normal · p + distance = 0. The normal points to the positive side.
/// </summary>
[ScriptApi]
[StructLayout(LayoutKind.Sequential)]
public record struct Plane(Vector3 normal, float distance)
{
    public Vector3 normal = normal;
    public float distance = distance;

    public Plane(Vector3 normal, Vector3 point)
        : this(normal.normalized, -Vector3.Dot(normal.normalized, point)) { }

    public readonly float GetDistanceToPoint(Vector3 point) => Vector3.Dot(normal, point) + distance;

    public readonly bool GetSide(Vector3 point) => GetDistanceToPoint(point) > 0f;

    public readonly bool Raycast(Ray ray, out float enter)
    {
        float cosine = Vector3.Dot(ray.direction, normal);
        enter = MathF.Abs(cosine) < 1e-6f ? 0f : -GetDistanceToPoint(ray.origin) / cosine;
        return enter > 0f;
    }
}

/// <summary>A ray that starts at a point. The direction has a length of 1.</summary>
[ScriptApi]
public record struct Ray
{
    public Vector3 origin;
    public Vector3 direction;

    public Ray(Vector3 origin, Vector3 direction)
    {
        this.origin = origin;
        this.direction = direction.normalized;
    }

    public readonly Vector3 GetPoint(float distance) => origin + direction * distance;
}
