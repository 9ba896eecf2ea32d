using Engine;
using Interpreter.Binding;

namespace Modules.SceneManager;

/// <summary>The area of a trigger, relative to its position and direction.</summary>
abstract class TriggerShape
{
    /// <summary>Gets the radius of a circle that contains the entire shape.</summary>
    public abstract float BoundingRadius { get; }

    /// <summary>
    /// Returns whether a unit touches the shape. The caller has already checked that the unit touches the circle with the
    /// radius <see cref="BoundingRadius"/>. The position of the unit is relative to the shape: x points to the right, z ahead.
    /// </summary>
    public abstract bool Touches(float x, float z, float radius);

    /// <summary>Returns a description of the shape for scripts that draw it.</summary>
    public abstract PyValue Describe(long id, Vector3 position, Vector3 direction);

    protected static PyValue ToList(params ReadOnlySpan<float> values)
    {
        var list = PyValue.List();
        foreach (float value in values)
            list.Add(value);
        return list;
    }

    protected static PyValue ToList(Vector3 vector) => ToList(vector.x, vector.y, vector.z);
}

sealed class TriggerCircle(float radius) : TriggerShape
{
    public override float BoundingRadius => radius;

    public override bool Touches(float x, float z, float radius) => true;

    public override PyValue Describe(long id, Vector3 position, Vector3 direction) =>
        PyValue.Dict(("id", id), ("radius", radius), ("position", ToList(position)));
}

/// <param name="length">The total length along the direction.</param>
/// <param name="width">The total width across the direction.</param>
sealed class TriggerRectangle(float length, float width) : TriggerShape
{
    /// <summary>
    /// Gets slightly more than half of the diagonal, so that a rounding error does not exclude a unit at a corner.
    /// </summary>
    public override float BoundingRadius { get; } = MathF.Sqrt(length * length + width * width) * 0.5001f;

    public override bool Touches(float x, float z, float radius)
    {
        float dx = MathF.Max(MathF.Abs(x) - width / 2, 0),
            dz = MathF.Max(MathF.Abs(z) - length / 2, 0);
        return dx * dx + dz * dz <= radius * radius;
    }

    public override PyValue Describe(long id, Vector3 position, Vector3 direction)
    {
        var rotation = Quaternion.LookRotation(direction);
        return PyValue.Dict(
            ("id", id),
            ("length", length),
            ("width", width),
            ("position", ToList(position)),
            ("quaternion", ToList(rotation.x, rotation.y, rotation.z, rotation.w))
        );
    }
}

/// <param name="radian">The angle in radians between the direction and each edge.</param>
sealed class TriggerSector(float radian, float radius) : TriggerShape
{
    readonly float sin = MathF.Sin(radian),
        cos = MathF.Cos(radian);

    public override float BoundingRadius => radius;

    public override bool Touches(float x, float z, float radius)
    {
        x = MathF.Abs(x);
        if (MathF.Atan2(x, z) < radian)
            return true;
        // The distance to the edge on the unit's side, or to the tip if the unit is behind it.
        float distanceAlongEdge = x * sin + z * cos;
        float distance = distanceAlongEdge > 0 ? MathF.Abs(x * cos - z * sin) : MathF.Sqrt(x * x + z * z);
        return distance < radius;
    }

    public override PyValue Describe(long id, Vector3 position, Vector3 direction) =>
        PyValue.Dict(
            ("id", id),
            ("radian", radian),
            ("radius", radius),
            ("position", ToList(position)),
            ("direction", ToList(direction))
        );
}
