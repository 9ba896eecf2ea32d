using Engine;
using Modules.Walking;

namespace Modules.PixelMesh;

// The orders that scripts give to units. A movement starts in the next tick. Until then, a later order or a stop replaces it.
partial class MoveSystem
{
    const float FreeCellSearchRadius = 10f;

    readonly List<Vector3> checkedPath = [];

    /// <param name="isCheckValid">Whether to place the unit on the nearest free cell if its own cell is blocked.</param>
    /// <returns>False if the ID is taken.</returns>
    public bool AddUnit(UnitConfig config, bool isCheckValid)
    {
        var unit = new Unit(config);
        if (!units.TryAdd(unit.Id, unit))
            return false;
        unit.Position = GetGroundPosition(config.Position, isCheckValid);
        return true;
    }

    public void DeleteUnit(long id) => units.Remove(id);

    public Unit? GetUnit(long id) => units.GetValueOrDefault(id);

    /// <param name="speed">The speed per second, or 0 for the speed of the unit.</param>
    /// <returns>False if the unit does not exist or is already there, or if the target is blocked.</returns>
    public bool MoveToPosition(long id, Vector3 target, float stopDistance, float speed, long version)
    {
        if (
            GetUnit(id) is not { } unit
            || Vector3.Distance(unit.Position, target) <= stopDistance + MovementMath.PositionTolerance
            || data.IsObstacle(target)
        )
            return false;
        (unit.Target, unit.StopDistance, unit.MoveVersion) = (target, stopDistance, version);
        unit.MoveSpeed = speed >= MovementMath.PositionTolerance ? MovementMath.ToSpeedPerMillisecond(speed) : unit.Speed;
        unit.NextOrder = UnitState.MovingToPosition;
        return true;
    }

    public bool MoveToByDir(long id, Vector3 direction, long version)
    {
        if (GetUnit(id) is not { } unit)
            return false;
        unit.MoveVersion = version;
        direction = direction.normalized;
        if (direction == unit.WalkDirection && (unit.NextState == UnitState.MovingByDirection || direction == default))
            return true;
        unit.WalkDirection = direction;
        unit.NextOrder = unit.State == UnitState.MovingByDirection ? null : UnitState.MovingByDirection;
        return true;
    }

    /// <returns>False if the unit or the track does not exist.</returns>
    public bool MoveToByTrack(long id, string name, long stopType, Vector3 startPosition, long startIndex, bool reverse)
    {
        if (GetUnit(id) is not { } unit)
            return false;
        if (unit.NextState == UnitState.MovingOnTrack && unit.Track.Name == name)
            return true;
        if (tracks.GetTrack(name) is null)
            return false;
        unit.Track.Prepare(name, stopType, startPosition, startIndex, reverse);
        (unit.NextOrder, unit.MoveVersion) = (UnitState.MovingOnTrack, 0);
        return true;
    }

    public bool MoveToByFollow(long id, long followedId, float distance)
    {
        if (GetUnit(id) is not { } unit || GetUnit(followedId) is null)
            return false;
        (unit.FollowedId, unit.FollowDistance, unit.TicksOnPath) = (followedId, distance, Unit.TicksPerPath);
        (unit.NextOrder, unit.MoveVersion) = (UnitState.Following, 0);
        return true;
    }

    public bool CheckPathToPosition(long id, Vector3 position)
    {
        if (GetUnit(id) is not { } unit)
            return false;
        PathFind.FindPathAStar(unit.Position, position, checkedPath);
        return checkedPath.Count > 0;
    }

    public void StopMove(long id, long version)
    {
        if (GetUnit(id) is { } unit)
            Stop(unit, version);
    }

    /// <param name="isCheckValid">See <see cref="AddUnit"/>.</param>
    public void SetUnitPositionAndDirection(long id, Vector3 position, Vector3 direction, bool isCheckValid, long version)
    {
        if (GetUnit(id) is not { } unit)
            return;
        Stop(unit);
        (unit.Position, unit.Direction) = (GetGroundPosition(position, isCheckValid), direction);
        AddEvent(unit, MoveType.Placed, version: version);
    }

    Vector3 GetGroundPosition(Vector3 position, bool isCheckValid)
    {
        if (isCheckValid)
            position = data.GetValidPosition(position, FreeCellSearchRadius);
        position.y = data.GetHeight(position);
        return position;
    }
}
