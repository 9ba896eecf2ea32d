using Engine;
using Modules.Walking;

namespace Modules.PixelMesh;

/// <summary>A thing that stands in the way of units. It blocks every cell that it covers a part of.</summary>
abstract class Gadget(GadgetConfig config)
{
    /// <summary>Edges that run along those of the cells cover nothing beyond them, whatever the rounding.</summary>
    protected const float Rounding = 1e-3f;

    public Vector3 Position { get; set; } = config.Position;
    public Vector3 Direction { get; set; } = config.Direction;

    /// <summary>No part is farther from the position than this.</summary>
    public abstract float Reach { get; }

    /// <summary>Whether it covers a part of a square, given from the gadget's position to the square's middle.</summary>
    /// <param name="half">Half of the square's edge.</param>
    public abstract bool Covers(float x, float z, float half);

    /// <summary>Null for a type that there is not.</summary>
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

/// <summary>A rectangle whose length lies along its direction.</summary>
sealed class RectangleDynamicObstacle(GadgetConfig config) : Gadget(config)
{
    readonly float halfLength = config.Length / 2f;
    readonly float halfWidth = config.Width / 2f;

    public override float Reach => halfLength + halfWidth;

    /// <summary>They are apart when they are so along the axes of one of them.</summary>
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
