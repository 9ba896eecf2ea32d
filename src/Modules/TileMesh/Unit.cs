using Engine;
using Modules.TileMesh.Movements;
using Modules.Walking;

namespace Modules.TileMesh;

/// <summary>What a unit is doing. Scripts compare the numbers; the first five are those of the other meshes.</summary>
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

/// <summary>Somebody on the board.</summary>
sealed class Unit(UnitConfig config)
{
    const long Ghost = 1;

    public long Id { get; } = config.Id;
    public Vector3 Position { get; set; } = config.Position;

    /// <summary>Where it looks.</summary>
    public Vector3 Direction { get; set; } = config.Direction;
    public float Radius { get; } = config.Radius;

    /// <summary>How many tiles it takes along x.</summary>
    public int Width { get; } = Math.Max(config.GridWidth, 1);

    /// <summary>How many tiles it takes along z.</summary>
    public int Depth { get; } = Math.Max(config.GridHeight, 1);

    /// <summary>Per second, as the script gave it.</summary>
    public float GivenSpeed { get; set; } = config.Speed;

    /// <summary>Per millisecond.</summary>
    public float Speed => Ground.Speed(GivenSpeed);
    public long Faction { get; } = config.Faction;
    public long Flags { get; set; } = config.Flag;

    /// <summary>Whether it is in nobody's way, and nobody in its.</summary>
    public bool IsGhost => (Flags & Ghost) != 0;

    public bool IsPaused { get; set; }

    /// <summary>The tiles it stands on.</summary>
    public GridArea Tiles { get; set; }

    /// <summary>The tiles it is stepping to, which are its own already; those it stands on when it takes no step.</summary>
    public GridArea NextTiles { get; set; }

    public Movement? Movement
    {
        get;
        set
        {
            Position = LandingPlace;
            field = value;
        }
    }

    /// <summary>Where it comes down when its movement no longer carries it.</summary>
    public Vector3 LandingPlace => Position + Vector3.down * (Movement?.Lift ?? 0f);
    public UnitState State => Movement?.State ?? UnitState.Idle;
}
