using Engine;
using Modules.NavMesh.Surfaces;
using Modules.Walking;

namespace Modules.NavMesh;

/// <summary>The current activity of a unit. Scripts compare the numbers.</summary>
enum UnitState
{
    Idle = 1,
    PathRequested = 2,
    DirectionRequested = 3,
    TrackRequested = 4,
    MovingOnPath = 5,
    MovingByDirection = 6,
    MovingOnTrack = 7,
}

/// <summary>A unit on the surface, with its order and the progress of the order.</summary>
sealed class Unit(in UnitConfig config)
{
    const ushort WalkableFlags = 0b1001;

    public long Id { get; } = config.Id;
    public Vector3 Position { get; set; } = config.Position;

    /// <summary>Gets or sets the direction that the unit faces.</summary>
    public Vector3 Direction { get; set; } = config.Direction;

    /// <summary>Gets or sets the distance that the unit moves per millisecond.</summary>
    public float Speed { get; set; } = MovementMath.ToSpeedPerMillisecond(config.Speed);

    /// <summary>Gets or sets the polygon that contains the unit, or null if the unit has never been near the ground.</summary>
    public Polygon? Polygon { get; set; }
    public QueryFilter Filter { get; set; } = new(WalkableFlags, 0);

    public UnitState State { get; set; } = UnitState.Idle;
    public bool IsMoving => State >= UnitState.MovingOnPath;

    public Vector3 Target { get; set; }
    public Polygon? TargetPolygon { get; set; }
    public float StopDistance { get; set; }
    public List<Vector3> Path { get; } = [];

    /// <summary>Gets or sets the index of the path point that the unit is moving to.</summary>
    public int NextPointIndex { get; set; }

    /// <summary>
    /// Gets the polygons on which the unit lands after a jump, by the index of the path point at which the jump ends.
    /// </summary>
    public Dictionary<int, Polygon> Landings { get; } = [];

    public Vector3 WalkDirection { get; set; }
    public TrackMove Track { get; } = new();

    /// <summary>
    /// Cancels the order. A unit that is jumping lands immediately, because there is no ground between the ends of a jump.
    /// </summary>
    public void ResetMove()
    {
        if (Landings.TryGetValue(NextPointIndex, out Polygon? landing) && Polygon == landing)
            Position = Path[NextPointIndex] with { y = landing.GetHeight(Path[NextPointIndex]) };
        State = UnitState.Idle;
        Target = default;
        TargetPolygon = null;
        StopDistance = 0f;
        Path.Clear();
        Landings.Clear();
        WalkDirection = default;
        Track.Reset();
    }
}
