using Engine;

namespace Baking;

/// <summary>Who is to walk, and where.</summary>
public sealed record WalkSettings
{
    /// <summary>The part of the land, in x and z.</summary>
    public required Rect Area { get; init; }

    public float Radius { get; init; } = 0.35f;
    public float Height { get; init; } = 1.8f;

    /// <summary>The highest step.</summary>
    public float Climb { get; init; } = 0.3f;

    /// <summary>The steepest ground: the y of its normal.</summary>
    public float Steepness { get; init; } = 0.75f;

    /// <summary>Lower ground lies under water.</summary>
    public float Shore { get; init; } = float.MinValue;

    /// <summary>How fine the ground is looked at.</summary>
    public float Cell { get; init; } = 0.25f;

    /// <summary>The number of cells along the side of a tile. Fine ground gets smaller tiles: half the size, a quarter, and so on.</summary>
    public int Tile { get; init; } = 48;
}
