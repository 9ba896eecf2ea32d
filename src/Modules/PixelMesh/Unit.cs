using Engine;
using Modules.Walking;

namespace Modules.PixelMesh;

/// <summary>What a unit is doing. Scripts compare the numbers.</summary>
enum UnitState
{
    Idle = 1,
    MovingToPosition = 2,
    MovingByDirection = 3,
    MovingOnTrack = 4,
    Following = 5,
}

/// <summary>A walker on the mesh, with its order and how far it has carried it out.</summary>
sealed class Unit(UnitConfig config)
{
    /// <summary>A follower finds its way anew when it has walked so many ticks on the old one.</summary>
    public const int TicksOfAWay = 5;

    public long Id { get; } = config.Id;
    public Vector3 Position { get; set; } = config.Position;

    /// <summary>Where it looks.</summary>
    public Vector3 Direction { get; set; } = config.Direction;

    /// <summary>Per millisecond.</summary>
    public float Speed { get; set; } = Ground.Speed(config.Speed);

    public UnitState State { get; set; } = UnitState.Idle;

    /// <summary>What the next tick starts, if the unit has a new order.</summary>
    public UnitState? Order { get; set; }

    /// <summary>What it does once the next tick has begun.</summary>
    public UnitState Intent => Order ?? State;

    /// <summary>The number that the script gave to the order.</summary>
    public long MoveVersion { get; set; }

    public Vector3 Target { get; set; }
    public float StopDistance { get; set; }

    /// <summary>Of a move to a position; the other moves go by the unit's speed.</summary>
    public float MoveSpeed { get; set; }
    public List<Vector3> Path { get; } = [];

    /// <summary>The point of the path that it walks to.</summary>
    public int NextPoint { get; set; } = 1;

    public Vector3 WalkDirection { get; set; }
    public TrackMove Track { get; } = new();
    public long FollowedId { get; set; }
    public float FollowDistance { get; set; }
    public int TicksOnPath { get; set; } = TicksOfAWay;

    /// <summary>Forgets every order.</summary>
    public void ResetMove()
    {
        State = UnitState.Idle;
        Order = null;
        MoveVersion = 0;
        Target = default;
        StopDistance = MoveSpeed = 0f;
        Path.Clear();
        NextPoint = 1;
        WalkDirection = default;
        Track.Reset();
        FollowedId = 0;
        FollowDistance = 0f;
        TicksOnPath = TicksOfAWay;
    }
}
