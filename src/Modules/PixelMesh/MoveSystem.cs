using Engine;
using Modules.PixelMesh.Data;
using Modules.Walking;

namespace Modules.PixelMesh;

/// <summary>
/// The units of a mesh. Scripts give them orders, which each tick continues. The resulting events are stored until a script
/// queries them.
/// </summary>
sealed partial class MoveSystem(PixelMeshData data, TrackManager tracks)
{
    /// <summary>The distance at which a unit stops following another one.</summary>
    const float FarthestFollowed = 100f;

    readonly Dictionary<long, Unit> units = [];

    public PathFind PathFind { get; } = new(data);

    public Dictionary<long, Unit>.ValueCollection Units => units.Values;

    /// <summary>Gets the events since the last query of a script. The query clears the list.</summary>
    public List<MoveInfo> Events { get; } = [];

    public void Update(float milliseconds)
    {
        foreach (Unit unit in units.Values)
        {
            if (unit.Order is { } order)
                Start(unit, order);
            switch (unit.State)
            {
                case UnitState.MovingToPosition:
                    WalkToPosition(unit, milliseconds);
                    break;
                case UnitState.MovingByDirection:
                    WalkByDirection(unit, milliseconds);
                    break;
                case UnitState.MovingOnTrack:
                    WalkOnTrack(unit, milliseconds);
                    break;
                case UnitState.Following:
                    Follow(unit, milliseconds);
                    break;
            }
        }
    }

    void Start(Unit unit, UnitState order)
    {
        (unit.State, unit.Order) = (order, null);
        if (order == UnitState.MovingToPosition)
        {
            unit.NextPoint = 1;
            PathFind.FindPathAStar(unit.Position, unit.Target, unit.Path);
            if (unit.Path.Count > 0)
                return;
            if (Ground.Distance(unit.Position, unit.Target) > Ground.Near)
                unit.Direction = Ground.Towards(unit.Position, unit.Target);
            Stop(unit);
        }
        else if (order == UnitState.MovingOnTrack)
        {
            if (tracks.GetTrack(unit.Track.Name) is { } points)
                unit.Track.Start(points);
            else
                Stop(unit);
        }
    }

    void WalkToPosition(Unit unit, float milliseconds)
    {
        float step = unit.MoveSpeed * milliseconds;
        Vector3 corner = unit.Path[unit.NextPoint];
        float distance = Ground.Distance(unit.Position, corner);
        while (Ground.Reaches(step, distance) && ++unit.NextPoint < unit.Path.Count)
        {
            if (!Place(unit, corner))
            {
                Stop(unit);
                return;
            }
            step = Math.Max(step - distance, 0f);
            corner = unit.Path[unit.NextPoint];
            distance = Ground.Distance(unit.Position, corner);
        }
        bool finished = unit.NextPoint == unit.Path.Count;
        Vector3 next = finished ? corner : OnTheWay(unit, distance - step);
        if (!Place(unit, next))
            Stop(unit);
        else if (Ground.Distance(next, unit.Target) <= unit.StopDistance + Ground.Near)
        {
            Tell(unit, MoveType.Arrived);
            unit.ResetMove();
        }
        else if (finished)
            Stop(unit);
        else
            Tell(unit, MoveType.Moved);
    }

    /// <summary>
    /// Moves a unit in its direction. If the way is blocked, the unit slides along the obstacle. In a corner it waits.
    /// </summary>
    void WalkByDirection(Unit unit, float milliseconds)
    {
        Vector3 step = unit.WalkDirection * (unit.Speed * milliseconds);
        if (
            !Place(unit, unit.Position + step)
            && !Place(unit, unit.Position + new Vector3(0f, 0f, step.z))
            && !Place(unit, unit.Position + new Vector3(step.x, 0f, 0f))
        )
            return;
        unit.Direction = unit.WalkDirection;
        Tell(unit, MoveType.Moved);
    }

    void WalkOnTrack(Unit unit, float milliseconds)
    {
        TrackMove track = unit.Track;
        if (track.Aim is not { } aim)
        {
            Stop(unit);
            return;
        }
        float step = unit.Speed * milliseconds;
        Vector3 next = unit.Position + Ground.Towards(unit.Position, aim) * step;
        if (Ground.Reaches(step, Ground.Distance(unit.Position, aim)))
        {
            next = aim;
            if (!track.IsApproachingStart)
                Tell(unit, MoveType.ReachedTrackPoint, track.CurrentIndex);
            track.Pass();
        }
        bool placed = Place(unit, next);
        if (placed)
            Tell(unit, MoveType.Moved);
        if (!placed || track.IsFinished)
            Stop(unit);
    }

    void Follow(Unit unit, float milliseconds)
    {
        if (
            !units.TryGetValue(unit.FollowedId, out Unit? followed)
            || Vector3.Distance(unit.Position, followed.Position) > FarthestFollowed
        )
        {
            Stop(unit);
            return;
        }
        float enough = unit.FollowDistance + Ground.Near;
        if (Vector3.Distance(unit.Position, followed.Position) <= enough)
            return;
        if (unit.TicksOnPath < Unit.TicksOfAWay && unit.NextPoint < unit.Path.Count)
            unit.TicksOnPath++;
        else
        {
            PathFind.FindPathAStar(unit.Position, followed.Position, unit.Path);
            (unit.TicksOnPath, unit.NextPoint) = (0, 1);
            if (unit.Path.Count == 0)
            {
                Stop(unit);
                return;
            }
        }
        float step = unit.Speed * milliseconds;
        Vector3 corner = unit.Path[unit.NextPoint];
        float distance = Ground.Distance(unit.Position, corner);
        Vector3 next = OnTheWay(unit, distance - step);
        if (Ground.Reaches(step, distance))
        {
            next = corner;
            unit.NextPoint++;
            unit.TicksOnPath = 0;
        }
        if (!Place(unit, next))
            Stop(unit);
        else if (unit.NextPoint == unit.Path.Count || Vector3.Distance(unit.Position, followed.Position) <= enough)
            Tell(unit, MoveType.Stopped);
        else
            Tell(unit, MoveType.Moved);
    }

    /// <summary>
    /// Returns the position at a distance before the next point of a unit's path. The result is calculated from the path and not
    /// from the position of the unit, so that rounding errors do not add up. Otherwise, on a large map, a slow unit could miss
    /// the point and walk into a wall.
    /// </summary>
    static Vector3 OnTheWay(Unit unit, double rest)
    {
        Vector3 corner = unit.Path[unit.NextPoint],
            before = unit.Path[unit.NextPoint - 1];
        double x = (double)corner.x - before.x,
            z = (double)corner.z - before.z,
            length = Math.Sqrt(x * x + z * z),
            share = length > 0 ? rest / length : 0;
        return new((float)(corner.x - x * share), corner.y, (float)(corner.z - z * share));
    }

    /// <summary>
    /// Moves a unit straight to a position, or up to the cell that blocks the way, and turns it in this direction. Returns false
    /// if the way was blocked.
    /// </summary>
    bool Place(Unit unit, Vector3 place)
    {
        bool isClear = data.Raycast(unit.Position, place, out Vector3 reached);
        reached.y = data.GetHeight(reached);
        if (Ground.Distance(unit.Position, reached) > Ground.Near)
            unit.Direction = Ground.Towards(unit.Position, reached);
        unit.Position = reached;
        return isClear;
    }

    /// <summary>Ends the activity of a unit. Records an event if the unit was moving.</summary>
    /// <param name="version">See <see cref="Tell"/>.</param>
    void Stop(Unit unit, long version = 0)
    {
        if (unit.State != UnitState.Idle)
            Tell(unit, MoveType.Stopped, version: version);
        unit.ResetMove();
    }

    /// <param name="version">The number of the order that caused the event, or 0 for the current order of the unit.</param>
    void Tell(Unit unit, MoveType type, long subType = 0, long version = 0) =>
        Events.Add(new(unit.Id, type, unit.Position, unit.Direction, subType, version > 0 ? version : unit.MoveVersion));
}
