using Engine;
using Modules.Walking;

namespace Modules.PixelMesh;

/// <summary>The current activity of a unit. Scripts compare the numbers.</summary>
enum UnitState
{
    Idle = 1,
    MovingToPosition = 2,
    MovingByDirection = 3,
    MovingOnTrack = 4,
    Following = 5,
}

/// <summary>A unit on the mesh, with its order and the progress of the order.</summary>
sealed class Unit(UnitConfig config)
{
    /// <summary>The number of ticks after which a unit that follows another one calculates a new path.</summary>
    public const int TicksPerPath = 5;

    public long Id { get; } = config.Id;
    public Vector3 Position { get; set; } = config.Position;

    /// <summary>Gets or sets the direction that the unit faces.</summary>
    public Vector3 Direction { get; set; } = config.Direction;

    /// <summary>Gets or sets the distance that the unit moves per millisecond.</summary>
    public float Speed { get; set; } = MovementMath.ToSpeedPerMillisecond(config.Speed);

    public UnitState State { get; set; } = UnitState.Idle;

    /// <summary>Gets or sets the order that the next tick starts, or null if there is no new order.</summary>
    public UnitState? NextOrder { get; set; }

    /// <summary>Gets the activity of the unit after the start of the next tick.</summary>
    public UnitState NextState => NextOrder ?? State;

    /// <summary>Gets or sets the number that the script has assigned to the order.</summary>
    public long MoveVersion { get; set; }

    public Vector3 Target { get; set; }
    public float StopDistance { get; set; }

    /// <summary>
    /// Gets or sets the distance per millisecond for a movement to a position. All other movements use <see cref="Speed"/>.
    /// </summary>
    public float MoveSpeed { get; set; }
    public List<Vector3> Path { get; } = [];

    /// <summary>Gets or sets the index of the path point that the unit is moving to.</summary>
    public int NextPointIndex { get; set; } = 1;

    public Vector3 WalkDirection { get; set; }
    public TrackMove Track { get; } = new();
    public long FollowedId { get; set; }
    public float FollowDistance { get; set; }
    public int TicksOnPath { get; set; } = TicksPerPath;

    /// <summary>Cancels all orders.</summary>
    public void ResetMove()
    {
        State = UnitState.Idle;
        NextOrder = null;
        MoveVersion = 0;
        Target = default;
        StopDistance = MoveSpeed = 0f;
        Path.Clear();
        NextPointIndex = 1;
        WalkDirection = default;
        Track.Reset();
        FollowedId = 0;
        FollowDistance = 0f;
        TicksOnPath = TicksPerPath;
    }
}
