using Engine;
using Modules.Walking;

namespace Modules.PixelMesh;

/// <summary>The base class for obstacles. An obstacle blocks every cell that it covers partly.</summary>
abstract class Gadget(GadgetConfig config)
{
    /// <summary>
    /// The tolerance for obstacles whose edges are aligned with those of the cells. Without it, rounding errors would block
    /// additional cells.
    /// </summary>
    protected const float Tolerance = 1e-3f;

    public Vector3 Position { get; set; } = config.Position;
    public Vector3 Direction { get; set; } = config.Direction;

    /// <summary>Gets the radius of a circle around the position that contains the entire obstacle.</summary>
    public abstract float BoundingRadius { get; }

    /// <summary>
    /// Returns whether the obstacle covers a part of a square. The coordinates are those of the square's center relative to the
    /// obstacle's position.
    /// </summary>
    /// <param name="halfSize">Half of the square's side length.</param>
    public abstract bool Covers(float x, float z, float halfSize);

    /// <summary>Creates an obstacle. Returns null if the type is unknown.</summary>
    public static Gadget? Create(GadgetConfig config) =>
        config.GadgetType switch
        {
            1 => new CircleDynamicObstacle(config),
            2 => new RectangleDynamicObstacle(config),
            _ => null,
        };
}

sealed class CircleDynamicObstacle(GadgetConfig config) : Gadget(config)
{
    public override float BoundingRadius { get; } = config.Radius;

    public override bool Covers(float x, float z, float halfSize)
    {
        x = Math.Max(Math.Abs(x) - halfSize, 0f);
        z = Math.Max(Math.Abs(z) - halfSize, 0f);
        return x * x + z * z < BoundingRadius * BoundingRadius * (1f - Tolerance);
    }
}

/// <summary>A rectangular obstacle whose length is aligned with its direction.</summary>
sealed class RectangleDynamicObstacle(GadgetConfig config) : Gadget(config)
{
    readonly float halfLength = config.Length / 2f;
    readonly float halfWidth = config.Width / 2f;

    public override float BoundingRadius => halfLength + halfWidth;

    /// <summary>
    /// Returns whether the rectangle covers a part of a square. This is not the case if there is a gap between the two shapes
    /// along an axis of one of them.
    /// </summary>
    public override bool Covers(float x, float z, float halfSize)
    {
        Vector3 forward = MovementMath.GetDirection(default, Direction);
        if (forward.x == 0f && forward.z == 0f)
            forward = Vector3.forward;
        float sin = Math.Abs(forward.x),
            cos = Math.Abs(forward.z),
            squareExtent = halfSize * (sin + cos) - halfSize * Tolerance;
        return Math.Abs(x) < halfLength * sin + halfWidth * cos + halfSize * (1f - Tolerance)
            && Math.Abs(z) < halfLength * cos + halfWidth * sin + halfSize * (1f - Tolerance)
            && Math.Abs(x * forward.x + z * forward.z) < halfLength + squareExtent
            && Math.Abs(x * forward.z - z * forward.x) < halfWidth + squareExtent;
    }
}
