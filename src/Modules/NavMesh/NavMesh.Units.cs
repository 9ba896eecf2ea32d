/*
 * Turns orders from scripts into state on the units, which Update then carries out. The move
 * orders only store a target, direction or track and a requested state; the next Update starts the
 * movement in StartMove. Orders and queries look a unit up by its ID, and an unknown ID gives
 * False, None, 0 or no effect instead of an error. Movement is reported through one shared event
 * list, which GetAllMoveInfo empties.
 */
using Engine;
using Interpreter.Binding;
using Interpreter.CApi;
using Modules.Units;
using Modules.Walking;

namespace Modules.NavMesh;

// The units: their orders, and the events that scripts query.
partial class NavMesh
{
    /// <summary>
    /// Keyed by unit ID. SetSurface clears it, because the units hold polygons of the surface they
    /// were placed on.
    /// </summary>
    readonly Dictionary<long, Unit> units = [];
    /// <summary>
    /// Filled by AddEvent in the order in which things happen. Events of a deleted unit stay in it
    /// until they are queried.
    /// </summary>
    readonly List<MoveInfo> events = [];

    [Py(Doc = "Adds a unit. Returns its position on the ground, or None if its ID is already in use or no surface is loaded.")]
    public PyValue AddUnit(BorrowedRef config)
    {
        var unit = new Unit(new UnitConfig(config));
        // The surface is tested first, so nothing is added without one. TryAdd keeps the existing
        // unit if the ID is taken.
        if (surface is null || !units.TryAdd(unit.Id, unit))
            return PyValue.None;
        var (x, y, z) = (unit.Position.x, unit.Position.y, unit.Position.z);
        // GetHeight accepts any ground, whereas PlaceOnGround applies the filter of the unit. If
        // only the latter finds nothing, the unit stays registered at this height, and its
        // position is still returned.
        unit.Position = new(x, GetHeight(x, y, z), z);
        PlaceOnGround(unit, unit.Position);
        return DescribePosition(unit.Position);
    }

    [Py(Doc = "Removes a unit.")]
    public void DeleteUnit(long id) => units.Remove(id);

    [Py(Doc = "Returns the state and the position of each unit.")]
    public PyValue GetAllUnitInfo() =>
        UnitDescriber.DescribeUnits(units.Values, static unit => new(unit.Id, (int)unit.State, unit.Position, unit.Direction));

    [Py(Doc = "Returns the movement events since the last call.")]
    public PyValue GetAllMoveInfo() =>
        Snapshot.Drain(
            events,
            static info =>
                PyValue.Dict(
                    ("id", info.UnitId),
                    ("move_type", (int)info.Type),
                    ("sub_type", info.SubType),
                    ("x", info.Position.x),
                    ("y", info.Position.y),
                    ("z", info.Position.z),
                    ("dir_x", info.Direction.x),
                    ("dir_y", info.Direction.y),
                    ("dir_z", info.Direction.z)
                )
        );

    [Py(Doc = "Sets the speed of a unit per second.")]
    public void SetUnitSpeed(long id, float speed)
    {
        // Update multiplies the speed by elapsed milliseconds, hence the conversion from seconds.
        if (FindUnit(id) is { } unit)
            unit.Speed = MovementMath.ToSpeedPerMillisecond(speed);
    }

    [Py(Doc = "Excludes types of ground for a unit, or allows them again.")]
    public void SetUnitAreaExclude(long id, ushort flags, bool exclude)
    {
        if (FindUnit(id) is not { } unit)
            return;
        int excludeFlags = unit.Filter.ExcludeFlags;
        // Sets or clears only the given bits: with 0b0110 excluded, allowing 0b0010 leaves 0b0100.
        // A path that was already found is not searched again, but MoveAlong uses the new filter
        // in later steps.
        unit.Filter = unit.Filter with { ExcludeFlags = (ushort)(exclude ? excludeFlags | flags : excludeFlags & ~flags) };
    }

    /// <summary>
    /// The result 0 can mean that nothing is excluded or that the unit does not exist.
    /// </summary>
    [Py(Doc = "Returns the types of ground that are excluded for a unit.")]
    public int GetUnitAreaExclude(long id) => FindUnit(id)?.Filter.ExcludeFlags ?? 0;

    [Py(Doc = "Returns the types of ground that a unit can use.")]
    public int GetUnitAreaInclude(long id) => FindUnit(id)?.Filter.IncludeFlags ?? 0;

    [Py(
        Doc = "Moves a unit to a position until it is within the stop distance. Returns False if it already is, or if there is no ground."
    )]
    public bool MoveToPosition(long id, float x, float y, float z, float stopDistance)
    {
        var target = new Vector3(x, y, z);
        // All checks come before the first change, so a refused order leaves the current movement
        // running.
        if (
            FindUnit(id) is not { } unit
            || Vector3.Distance(unit.Position, target) < stopDistance + MovementMath.PositionTolerance
            || surface?.FindNearest(target, searchExtents, unit.Filter) is not var (polygon, point)
        )
            return false;
        // Unlike Stop, this records no Stopped event when a moving unit is redirected.
        unit.ResetMove();
        (unit.Target, unit.TargetPolygon, unit.StopDistance) = (point, polygon, stopDistance);
        // The path is searched only in the next Update, so True means that the order was accepted,
        // not that a path exists.
        unit.State = UnitState.PathRequested;
        return true;
    }

    [Py(Doc = "Moves a unit in a direction until it gets another order.")]
    public bool MoveToByDir(long id, float dirX, float dirY, float dirZ)
    {
        if (FindUnit(id) is not { } unit)
            return false;
        // Normalized so that the length of the input does not affect the step length, which comes
        // from the speed alone.
        Vector3 direction = new Vector3(dirX, dirY, dirZ).normalized;
        if (direction == unit.WalkDirection)
            return true;
        // A unit that already moves by direction just turns: it keeps its state and gets no
        // Stopped event.
        if (unit.State != UnitState.MovingByDirection)
        {
            Stop(unit);
            unit.State = UnitState.DirectionRequested;
        }
        unit.WalkDirection = direction;
        return true;
    }

    [Py(Doc = "Moves a unit along a track. The stop type is 0 for once, 1 for back and forth and 2 for a loop.")]
    public bool MoveToByTrack(
        long id,
        string? trackName,
        long trackStopType,
        float x,
        float y,
        float z,
        long startIndex,
        bool isReverse
    )
    {
        if (trackName is null)
            throw PyError.TypeError("PyNavMesh_MoveToByTrack track_path is null error");
        if (FindUnit(id) is not { } unit)
            return false;
        // Repeating the name of the current track changes nothing, even if the stop type, position
        // or start index differ.
        if (unit.Track.Name == trackName)
            return true;
        // Checked before Stop, so an unknown track does not interrupt the current order. StartMove
        // fetches the points again.
        if (tracks.GetTrack(trackName) is null)
            return false;
        Stop(unit);
        unit.Track.Prepare(trackName, trackStopType, new(x, y, z), startIndex, isReverse);
        unit.State = UnitState.TrackRequested;
        return true;
    }

    [Py(Doc = "Stops a unit.")]
    public void StopMove(long id)
    {
        if (FindUnit(id) is { } unit)
            Stop(unit);
    }

    [Py(Doc = "Returns the progress of a unit on its track, or None if the unit does not exist.")]
    public PyValue GetTrackMoveInfo(long id) =>
        FindUnit(id) is { } unit ? UnitDescriber.DescribeTrack(unit.Track, unit.Position) : PyValue.None;

    [Py(Doc = "Returns whether a unit is moving along a track, or along the given one.")]
    public bool IsMoveToByTrack(long id, BorrowedRef trackName = default)
    {
        // An omitted argument is a null reference and passes this check; only an explicit None
        // raises the error.
        if (trackName == Builtins.None)
            throw PyError.TypeError("PyNavMesh_IsMoveToByTrack track_path is null error");
        string? name = trackName.IsNull ? null : FromPython.String(trackName);
        // Without a name, the track is compared with itself, so only the state counts. A track
        // order that no Update has started yet gives False.
        return FindUnit(id) is { State: UnitState.MovingOnTrack } unit && (name ?? unit.Track.Name) == unit.Track.Name;
    }

    [Py(Doc = "Places a unit and returns its position on the ground, or None if the unit does not exist.")]
    public PyValue SetPositionAndDirection(long id, float x, float y, float z, float dirX, float dirY, float dirZ)
    {
        if (FindUnit(id) is not { } unit)
            return PyValue.None;
        // Stopping first gives the Stopped event the old position. The order ends even if no
        // ground is found below; the unit then stays where it was.
        Stop(unit);
        if (PlaceOnGround(unit, new(x, GetHeight(x, y, z), z)))
        {
            // Set before AddEvent, which copies the direction into the event.
            unit.Direction = new(dirX, dirY, dirZ);
            AddEvent(unit, MoveType.Placed);
        }
        return DescribePosition(unit.Position);
    }

    [Py(Doc = "Returns the target position of a unit, or None if the unit does not exist.")]
    public PyValue GetTargetPosition(long id) => FindUnit(id) is { } unit ? DescribePosition(unit.Target) : PyValue.None;

    static PyValue DescribePosition(Vector3 position) => PyValue.Dict(("x", position.x), ("y", position.y), ("z", position.z));

    Unit? FindUnit(long id) => units.GetValueOrDefault(id);

    /// <summary>Places a unit on the ground near a position. Returns false and changes nothing if there is no ground.</summary>
    bool PlaceOnGround(Unit unit, Vector3 position)
    {
        // Only the polygon is used, not the nearest point: x and z stay as requested and just the
        // height changes. For (3, 9, 4) over ground at height 5, the unit gets (3, 5, 4).
        if (surface?.FindNearest(position, searchExtents, unit.Filter) is not var (polygon, _))
            return false;
        (unit.Polygon, unit.Position) = (polygon, new(position.x, polygon.GetHeight(position), position.z));
        return true;
    }
}
