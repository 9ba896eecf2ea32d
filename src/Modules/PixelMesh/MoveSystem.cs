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
    /// <summary>The distance to the followed unit above which a unit stops following it.</summary>
    const float MaxFollowDistance = 100f;

    readonly Dictionary<long, Unit> units = [];

    public PathFind PathFind { get; } = new(data);

    public Dictionary<long, Unit>.ValueCollection Units => units.Values;

    /// <summary>Gets the events since the last query of a script. The query clears the list.</summary>
    public List<MoveInfo> Events { get; } = [];

    public void Update(float milliseconds)
    {
        foreach (Unit unit in units.Values)
        {
            if (unit.NextOrder is { } order)
                StartOrder(unit, order);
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

    void StartOrder(Unit unit, UnitState order)
    {
        (unit.State, unit.NextOrder) = (order, null);
        if (order == UnitState.MovingToPosition)
        {
            unit.NextPointIndex = 1;
            PathFind.FindPathAStar(unit.Position, unit.Target, unit.Path);
            if (unit.Path.Count > 0)
                return;
            if (MovementMath.Distance(unit.Position, unit.Target) > MovementMath.PositionTolerance)
                unit.Direction = MovementMath.GetDirection(unit.Position, unit.Target);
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
        float stepLength = unit.MoveSpeed * milliseconds;
        Vector3 pathPoint = unit.Path[unit.NextPointIndex];
        float distance = MovementMath.Distance(unit.Position, pathPoint);
        while (MovementMath.Reaches(stepLength, distance) && ++unit.NextPointIndex < unit.Path.Count)
        {
            if (!MoveStraight(unit, pathPoint))
            {
                Stop(unit);
                return;
            }
            stepLength = Math.Max(stepLength - distance, 0f);
            pathPoint = unit.Path[unit.NextPointIndex];
            distance = MovementMath.Distance(unit.Position, pathPoint);
        }
        bool isFinished = unit.NextPointIndex == unit.Path.Count;
        Vector3 nextPosition = isFinished ? pathPoint : GetPathPosition(unit, distance - stepLength);
        if (!MoveStraight(unit, nextPosition))
            Stop(unit);
        else if (MovementMath.Distance(nextPosition, unit.Target) <= unit.StopDistance + MovementMath.PositionTolerance)
        {
            AddEvent(unit, MoveType.Arrived);
            unit.ResetMove();
        }
        else if (isFinished)
            Stop(unit);
        else
            AddEvent(unit, MoveType.Moved);
    }

    /// <summary>
    /// Moves a unit in its direction. If the way is blocked, the unit slides along the obstacle. In a corner it waits.
    /// </summary>
    void WalkByDirection(Unit unit, float milliseconds)
    {
        Vector3 step = unit.WalkDirection * (unit.Speed * milliseconds);
        if (
            !MoveStraight(unit, unit.Position + step)
            && !MoveStraight(unit, unit.Position + new Vector3(0f, 0f, step.z))
            && !MoveStraight(unit, unit.Position + new Vector3(step.x, 0f, 0f))
        )
            return;
        unit.Direction = unit.WalkDirection;
        AddEvent(unit, MoveType.Moved);
    }

    void WalkOnTrack(Unit unit, float milliseconds)
    {
        TrackMove track = unit.Track;
        if (track.Target is not { } target)
        {
            Stop(unit);
            return;
        }
        float stepLength = unit.Speed * milliseconds;
        Vector3 nextPosition = unit.Position + MovementMath.GetDirection(unit.Position, target) * stepLength;
        if (MovementMath.Reaches(stepLength, MovementMath.Distance(unit.Position, target)))
        {
            nextPosition = target;
            if (!track.IsApproachingStart)
                AddEvent(unit, MoveType.ReachedTrackPoint, track.CurrentIndex);
            track.Advance();
        }
        bool isClear = MoveStraight(unit, nextPosition);
        if (isClear)
            AddEvent(unit, MoveType.Moved);
        if (!isClear || track.IsFinished)
            Stop(unit);
    }

    void Follow(Unit unit, float milliseconds)
    {
        if (
            !units.TryGetValue(unit.FollowedId, out Unit? followedUnit)
            || Vector3.Distance(unit.Position, followedUnit.Position) > MaxFollowDistance
        )
        {
            Stop(unit);
            return;
        }
        float stopDistance = unit.FollowDistance + MovementMath.PositionTolerance;
        if (Vector3.Distance(unit.Position, followedUnit.Position) <= stopDistance)
            return;
        if (unit.TicksOnPath < Unit.TicksPerPath && unit.NextPointIndex < unit.Path.Count)
            unit.TicksOnPath++;
        else
        {
            PathFind.FindPathAStar(unit.Position, followedUnit.Position, unit.Path);
            (unit.TicksOnPath, unit.NextPointIndex) = (0, 1);
            if (unit.Path.Count == 0)
            {
                Stop(unit);
                return;
            }
        }
        float stepLength = unit.Speed * milliseconds;
        Vector3 pathPoint = unit.Path[unit.NextPointIndex];
        float distance = MovementMath.Distance(unit.Position, pathPoint);
        Vector3 nextPosition = GetPathPosition(unit, distance - stepLength);
        if (MovementMath.Reaches(stepLength, distance))
        {
            nextPosition = pathPoint;
            unit.NextPointIndex++;
            unit.TicksOnPath = 0;
        }
        if (!MoveStraight(unit, nextPosition))
            Stop(unit);
        else if (unit.NextPointIndex == unit.Path.Count || Vector3.Distance(unit.Position, followedUnit.Position) <= stopDistance)
            AddEvent(unit, MoveType.Stopped);
        else
            AddEvent(unit, MoveType.Moved);
    }

    /// <summary>
    /// Returns the position at a distance before the next point of a unit's path. The result is calculated from the path and not
    /// from the position of the unit, so that rounding errors do not add up. Otherwise, on a large map, a slow unit could miss
    /// the point and walk into a wall.
    /// </summary>
    static Vector3 GetPathPosition(Unit unit, double remainingDistance)
    {
        Vector3 pathPoint = unit.Path[unit.NextPointIndex],
            previousPoint = unit.Path[unit.NextPointIndex - 1];
        double x = (double)pathPoint.x - previousPoint.x,
            z = (double)pathPoint.z - previousPoint.z,
            length = Math.Sqrt(x * x + z * z),
            fraction = length > 0 ? remainingDistance / length : 0;
        return new((float)(pathPoint.x - x * fraction), pathPoint.y, (float)(pathPoint.z - z * fraction));
    }

    /// <summary>
    /// Moves a unit straight to a position, or up to the cell that blocks the way, and turns it in this direction. Returns false
    /// if the way was blocked.
    /// </summary>
    bool MoveStraight(Unit unit, Vector3 target)
    {
        bool isClear = data.Raycast(unit.Position, target, out Vector3 position);
        position.y = data.GetHeight(position);
        if (MovementMath.Distance(unit.Position, position) > MovementMath.PositionTolerance)
            unit.Direction = MovementMath.GetDirection(unit.Position, position);
        unit.Position = position;
        return isClear;
    }

    /// <summary>Ends the activity of a unit. Records an event unless the unit was idle.</summary>
    /// <param name="version">See <see cref="AddEvent"/>.</param>
    void Stop(Unit unit, long version = 0)
    {
        if (unit.State != UnitState.Idle)
            AddEvent(unit, MoveType.Stopped, version: version);
        unit.ResetMove();
    }

    /// <param name="version">The number of the order that caused the event, or 0 for the current order of the unit.</param>
    void AddEvent(Unit unit, MoveType type, long subType = 0, long version = 0) =>
        Events.Add(new(unit.Id, type, unit.Position, unit.Direction, subType, version > 0 ? version : unit.MoveVersion));
}
