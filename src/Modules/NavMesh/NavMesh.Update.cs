using Engine;
using Interpreter.Binding;
using Modules.NavMesh.Surfaces;
using Modules.Walking;

namespace Modules.NavMesh;

// The movement of the units in each update.
partial class NavMesh
{
    readonly List<Polygon> corridor = [];

    [Py(Doc = "Moves the units. The time since the last call is in milliseconds.")]
    public void Update(long deltaMs)
    {
        float milliseconds = MovementMath.ClampDeltaTime(deltaMs);
        foreach (Unit unit in units.Values)
        {
            StartMove(unit);
            if (unit.IsMoving)
                Move(unit, unit.Speed * milliseconds);
        }
    }

    void StartMove(Unit unit)
    {
        switch (unit.State)
        {
            case UnitState.PathRequested when FindPath(unit):
                (unit.State, unit.NextPointIndex) = (UnitState.MovingOnPath, 1);
                break;
            case UnitState.DirectionRequested:
                unit.State = UnitState.MovingByDirection;
                break;
            case UnitState.TrackRequested when tracks.GetTrack(unit.Track.Name) is { } points:
                unit.Track.Start(points);
                unit.State = UnitState.MovingOnTrack;
                break;
            case UnitState.PathRequested or UnitState.TrackRequested:
                Stop(unit);
                break;
        }
    }

    /// <summary>Calculates the path of a unit. Returns false if the unit cannot move anywhere from its position.</summary>
    bool FindPath(Unit unit)
    {
        if (surface is null || unit.Polygon is null || unit.TargetPolygon is null)
            return false;
        surface.FindCorridor(unit.Polygon, unit.TargetPolygon, unit.Position, unit.Target, unit.Filter, corridor);
        Surface.Straighten(unit.Position, unit.Target, corridor, unit.Path);
        for (int i = 1; i < corridor.Count - 1; i++)
            if (corridor[i].IsJump)
                unit.Landings[unit.Path.IndexOf(corridor[i].GetPortal(corridor[i + 1]).Left)] = corridor[i + 1];
        return unit.Path.Count > 1;
    }

    void Move(Unit unit, float stepLength)
    {
        Vector3 nextPosition = unit.Position;
        Polygon? landing = null;
        bool hasArrived = false,
            isFinished = false;
        switch (unit.State)
        {
            case UnitState.MovingByDirection:
                nextPosition += unit.WalkDirection * stepLength;
                break;
            case UnitState.MovingOnPath:
                unit.Landings.TryGetValue(unit.NextPointIndex, out landing);
                if (StepTowards(unit.Path[unit.NextPointIndex], stepLength, ref nextPosition))
                    unit.NextPointIndex++;
                hasArrived = IsAtTarget(unit, nextPosition);
                isFinished = hasArrived || unit.NextPointIndex == unit.Path.Count;
                break;
            case UnitState.MovingOnTrack when unit.Track.Target is { } target:
                if (StepTowards(target, stepLength, ref nextPosition))
                {
                    if (!unit.Track.IsApproachingStart)
                        AddEvent(unit, MoveType.ReachedTrackPoint, unit.Track.CurrentIndex);
                    unit.Track.Advance();
                }
                isFinished = unit.Track.IsFinished;
                break;
            default: // a track without points
                isFinished = true;
                break;
        }
        bool isOnGround = MoveOverGround(unit, nextPosition, landing);
        if (isOnGround && hasArrived)
            AddEvent(unit, MoveType.Arrived);
        if (!isOnGround || isFinished)
            Stop(unit);
    }

    /// <summary>Moves a position one step toward a target, but not beyond it. Returns whether the target is reached.</summary>
    static bool StepTowards(Vector3 target, float stepLength, ref Vector3 position)
    {
        bool isReached = MovementMath.Reaches(stepLength, MovementMath.Distance(position, target));
        position = isReached ? target : position + MovementMath.GetDirection(position, target) * stepLength;
        return isReached;
    }

    /// <summary>
    /// Returns whether a position is near enough to the target and on the same floor. Heights are compared only roughly, because
    /// the points of a path have the heights of the polygons' edges.
    /// </summary>
    static bool IsAtTarget(Unit unit, Vector3 position) =>
        MovementMath.Distance(position, unit.Target) < unit.StopDistance + MovementMath.PositionTolerance
        && Math.Abs(position.y - unit.Target.y) < unit.TargetPolygon!.Tile.Height;

    /// <summary>
    /// Moves a unit over the ground, as near to a position as possible. Returns false if the unit is not on the ground.
    /// </summary>
    /// <param name="landing">
    /// The polygon on which a jump ends, or null if the unit does not jump. The unit belongs to this polygon from the start of
    /// the jump, and keeps its height until it lands.
    /// </param>
    bool MoveOverGround(Unit unit, Vector3 position, Polygon? landing)
    {
        if (landing is not null)
            unit.Polygon = landing;
        else if (surface is not null && unit.Polygon is not null)
        {
            (unit.Polygon, position) = surface.MoveAlong(unit.Polygon, unit.Position, position, unit.Filter);
            position.y = unit.Polygon.GetHeight(position);
        }
        else
            return false;
        if (MovementMath.Distance(unit.Position, position) > MovementMath.PositionTolerance)
            unit.Direction = MovementMath.GetDirection(unit.Position, position);
        unit.Position = position;
        AddEvent(unit, MoveType.Moved);
        return true;
    }

    /// <summary>Ends the current order of a unit. Records an event if the unit was moving.</summary>
    void Stop(Unit unit)
    {
        bool wasMoving = unit.IsMoving;
        unit.ResetMove();
        if (wasMoving)
            AddEvent(unit, MoveType.Stopped);
    }

    void AddEvent(Unit unit, MoveType type, long subType = 0) =>
        events.Add(new(unit.Id, type, unit.Position, unit.Direction, subType));
}
