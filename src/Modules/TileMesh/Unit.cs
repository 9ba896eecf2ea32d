using Engine;
using Modules.TileMesh.Movements;
using Modules.Walking;

namespace Modules.TileMesh;

/// <summary>The current activity of a unit. Scripts compare the numbers.</summary>
enum UnitState
{
    Idle = 1,
    WalkingToPosition = 2,
    MovingStraight = 3,
    MovingOnTrack = 4,
    WalkingToUnit = 5,
    Flashing = 6,
    KnockedBack = 7,
}

/// <summary>A unit on the board, with its tiles and its current movement.</summary>
sealed class Unit(UnitConfig config)
{
    const long GhostFlag = 1;

    public long Id { get; } = config.Id;
    public Vector3 Position { get; set; } = config.Position;

    /// <summary>Gets or sets the direction that the unit faces.</summary>
    public Vector3 Direction { get; set; } = config.Direction;
    public float Radius { get; } = config.Radius;

    /// <summary>Gets the number of tiles that the unit occupies along x.</summary>
    public int Width { get; } = Math.Max(config.GridWidth, 1);

    /// <summary>Gets the number of tiles that the unit occupies along z.</summary>
    public int Depth { get; } = Math.Max(config.GridHeight, 1);

    /// <summary>Gets or sets the speed per second, as set by the script.</summary>
    public float SpeedPerSecond { get; set; } = config.Speed;

    /// <summary>Gets the distance that the unit moves per millisecond.</summary>
    public float Speed => MovementMath.ToSpeedPerMillisecond(SpeedPerSecond);
    public long Faction { get; } = config.Faction;
    public long Flags { get; set; } = config.Flag;

    /// <summary>Gets whether the unit neither blocks other units nor is blocked by them.</summary>
    public bool IsGhost => (Flags & GhostFlag) != 0;

    public bool IsPaused { get; set; }

    /// <summary>Gets or sets the tiles on which the unit stands.</summary>
    public GridArea Tiles { get; set; }

    /// <summary>
    /// Gets or sets the tiles to which the unit is moving. The unit already occupies them. If the unit is not taking a step,
    /// these are the tiles on which it stands.
    /// </summary>
    public GridArea NextTiles { get; set; }

    public Movement? Movement
    {
        get;
        set
        {
            Position = LandingPosition;
            field = value;
        }
    }

    /// <summary>Gets the position at which the unit lands when its movement ends.</summary>
    public Vector3 LandingPosition => Position + Vector3.down * (Movement?.HeightAbovePath ?? 0f);
    public UnitState State => Movement?.State ?? UnitState.Idle;
}
