using Engine;
using Interpreter.Binding;

namespace Modules.SceneManager;

/// <summary>What a trigger covers, around a position and turned into a direction.</summary>
abstract class TriggerShape
{
    /// <summary>The radius of a circle around all of it.</summary>
    public abstract float Reach { get; }

    /// <summary>Whether it touches a unit within reach. The unit's place is seen from the shape: x to its right, z ahead.</summary>
    public abstract bool Touches(float x, float z, float radius);

    /// <summary>For scripts that draw it.</summary>
    public abstract PyValue Describe(long id, Vector3 position, Vector3 direction);

    protected static PyValue List(params ReadOnlySpan<float> numbers)
    {
        var list = PyValue.List();
        foreach (float number in numbers)
            list.Add(number);
        return list;
    }

    protected static PyValue List(Vector3 vector) => List(vector.x, vector.y, vector.z);
}

sealed class TriggerCircle(float radius) : TriggerShape
{
    public override float Reach => radius;

    public override bool Touches(float x, float z, float radius) => true;

    public override PyValue Describe(long id, Vector3 position, Vector3 direction) =>
        PyValue.Dict(("id", id), ("radius", radius), ("position", List(position)));
}

/// <param name="length">The extent ahead and back together.</param>
/// <param name="width">The extent to both sides together.</param>
sealed class TriggerRectangle(float length, float width) : TriggerShape
{
    /// <summary>A little more than half the diagonal, so that rounding loses no unit at a corner.</summary>
    public override float Reach { get; } = MathF.Sqrt(length * length + width * width) * 0.5001f;

    public override bool Touches(float x, float z, float radius)
    {
        float dx = MathF.Max(MathF.Abs(x) - width / 2, 0),
            dz = MathF.Max(MathF.Abs(z) - length / 2, 0);
        return dx * dx + dz * dz <= radius * radius;
    }

    public override PyValue Describe(long id, Vector3 position, Vector3 direction)
    {
        var turn = Quaternion.LookRotation(direction);
        return PyValue.Dict(
            ("id", id),
            ("length", length),
            ("width", width),
            ("position", List(position)),
            ("quaternion", List(turn.x, turn.y, turn.z, turn.w))
        );
    }
}

/// <param name="radian">The angle from straight ahead to either edge.</param>
sealed class TriggerSector(float radian, float radius) : TriggerShape
{
    readonly float sin = MathF.Sin(radian),
        cos = MathF.Cos(radian);

    public override float Reach => radius;

    public override bool Touches(float x, float z, float radius)
    {
        x = MathF.Abs(x);
        if (MathF.Atan2(x, z) < radian)
            return true;
        // The distance to the edge on the unit's side, or to the tip for a unit behind it.
        float along = x * sin + z * cos;
        float distance = along > 0 ? MathF.Abs(x * cos - z * sin) : MathF.Sqrt(x * x + z * z);
        return distance < radius;
    }

    public override PyValue Describe(long id, Vector3 position, Vector3 direction) =>
        PyValue.Dict(
            ("id", id),
            ("radian", radian),
            ("radius", radius),
            ("position", List(position)),
            ("direction", List(direction))
        );
}
