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
    protected const float Rounding = 1e-3f;

    public Vector3 Position { get; set; } = config.Position;
    public Vector3 Direction { get; set; } = config.Direction;

    /// <summary>Gets the maximum distance between the position and any part of the obstacle.</summary>
    public abstract float Reach { get; }

    /// <summary>
    /// Returns whether the obstacle covers a part of a square. The coordinates are those of the square's center relative to the
    /// obstacle's position.
    /// </summary>
    /// <param name="half">Half of the square's side length.</param>
    public abstract bool Covers(float x, float z, float half);

    /// <summary>Creates an obstacle. Returns null if the type is unknown.</summary>
    public static Gadget? Make(GadgetConfig config) =>
        config.GadgetType switch
        {
            1 => new CircleDynamicObstacle(config),
            2 => new RectangleDynamicObstacle(config),
            _ => null,
        };
}

sealed class CircleDynamicObstacle(GadgetConfig config) : Gadget(config)
{
    public override float Reach { get; } = config.Radius;

    public override bool Covers(float x, float z, float half)
    {
        x = Math.Max(Math.Abs(x) - half, 0f);
        z = Math.Max(Math.Abs(z) - half, 0f);
        return x * x + z * z < Reach * Reach * (1f - Rounding);
    }
}

/// <summary>A rectangular obstacle whose length is aligned with its direction.</summary>
sealed class RectangleDynamicObstacle(GadgetConfig config) : Gadget(config)
{
    readonly float halfLength = config.Length / 2f;
    readonly float halfWidth = config.Width / 2f;

    public override float Reach => halfLength + halfWidth;

    /// <summary>
    /// Tests the axes of both rectangles: they do not overlap if there is a gap between them along one of these axes.
    /// </summary>
    public override bool Covers(float x, float z, float half)
    {
        Vector3 ahead = Ground.Towards(default, Direction);
        if (ahead.x == 0f && ahead.z == 0f)
            ahead = Vector3.forward;
        float sin = Math.Abs(ahead.x),
            cos = Math.Abs(ahead.z),
            squareReach = half * (sin + cos) - half * Rounding;
        return Math.Abs(x) < halfLength * sin + halfWidth * cos + half * (1f - Rounding)
            && Math.Abs(z) < halfLength * cos + halfWidth * sin + half * (1f - Rounding)
            && Math.Abs(x * ahead.x + z * ahead.z) < halfLength + squareReach
            && Math.Abs(x * ahead.z - z * ahead.x) < halfWidth + squareReach;
    }
}
