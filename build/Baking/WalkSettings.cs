using Engine;

namespace Baking;

/// <summary>The area of a navigation mesh, and the size and abilities of the characters that use it.</summary>
public sealed record WalkSettings
{
    /// <summary>Gets the area that the navigation mesh covers, in x and z.</summary>
    public required Rect Area { get; init; }

    public float Radius { get; init; } = 0.35f;
    public float Height { get; init; } = 1.8f;

    /// <summary>Gets the maximum height above the terrain of obstacles that characters can walk over.</summary>
    public float MaxStepHeight { get; init; } = 0.3f;

    /// <summary>Gets the minimum y component of the terrain normal. Steeper terrain is not walkable.</summary>
    public float MinNormalY { get; init; } = 0.75f;

    /// <summary>Gets the minimum height of walkable terrain, such as the height of the water surface.</summary>
    public float MinGroundHeight { get; init; } = float.MinValue;

    /// <summary>Gets the size of a grid cell. Smaller cells follow obstacles more closely.</summary>
    public float CellSize { get; init; } = 0.25f;

    /// <summary>
    /// Gets the number of cells along the side of a tile. The baker halves it as long as a polygon covers too many terrain
    /// triangles.
    /// </summary>
    public int TileSize { get; init; } = 48;
}
