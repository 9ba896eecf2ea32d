using Engine;
using Modules.NavMesh.Surfaces;
using Modules.Walking;

namespace Modules.NavMesh;

/// <summary>What a unit is doing. Scripts compare the numbers.</summary>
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

/// <summary>A walker on the surface, with its order and how far it has carried it out.</summary>
sealed class Unit(in UnitConfig config)
{
    const ushort Walkable = 0b1001;

    public long Id { get; } = config.Id;
    public Vector3 Position { get; set; } = config.Position;

    /// <summary>Where it looks.</summary>
    public Vector3 Direction { get; set; } = config.Direction;

    /// <summary>Per millisecond.</summary>
    public float Speed { get; set; } = Ground.Speed(config.Speed);

    /// <summary>The polygon that it stands on, if it has ever been near one.</summary>
    public Polygon? Polygon { get; set; }
    public QueryFilter Filter { get; set; } = new(Walkable, 0);

    public UnitState State { get; set; } = UnitState.Idle;
    public bool IsMoving => State >= UnitState.MovingOnPath;

    public Vector3 Target { get; set; }
    public Polygon? TargetPolygon { get; set; }
    public float StopDistance { get; set; }
    public List<Vector3> Path { get; } = [];

    /// <summary>The point of the path that it walks to.</summary>
    public int NextPoint { get; set; }

    /// <summary>The points of the path that are reached by a jump, each with the ground that it lies on.</summary>
    public Dictionary<int, Polygon> Landings { get; } = [];

    public Vector3 WalkDirection { get; set; }
    public TrackMove Track { get; } = new();

    /// <summary>Forgets its order. In the midst of a jump it lands, since there is no ground between.</summary>
    public void ResetMove()
    {
        if (Landings.TryGetValue(NextPoint, out Polygon? landing) && Polygon == landing)
            Position = Path[NextPoint] with { y = landing.GetHeight(Path[NextPoint]) };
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
