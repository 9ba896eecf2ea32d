using Engine;
using Modules.Walking;

namespace Modules.TileMesh.Movements;

/// <summary>
/// A walk from tile to tile, to a position or to another unit. The unit occupies the tiles of its next step before it takes the
/// step. If these tiles are blocked or the other unit has moved, the unit finds a new path.
/// </summary>
/// <param name="target">The unit to walk to, or null.</param>
/// <param name="targetTile">
/// The target tile if there is no target unit. It applies to the unit's tile with the minimum x and z.
/// </param>
/// <param name="distance">The maximum distance from the target, in tiles.</param>
sealed class WalkMovement(TileMesh mesh, Unit unit, Unit? target, (int X, int Z) targetTile, int distance) : Movement(mesh, unit)
{
    readonly List<(int X, int Z)> path = [];
    int nextStep;

    /// <summary>The goal for which the path was calculated.</summary>
    GridArea plannedGoal;

    public override UnitState State => target is null ? UnitState.WalkingToPosition : UnitState.WalkingToUnit;

    /// <summary>Gets or sets whether the walk ends on the next tile.</summary>
    public bool IsEnding { get; set; }

    /// <summary>Gets the tiles on which the unit may end. They apply to the unit's tile with the minimum x and z.</summary>
    GridArea Goal =>
        target is null
            ? new GridArea(targetTile.X, targetTile.Z, targetTile.X, targetTile.Z).Expand(distance)
            : new GridArea(
                target.Tiles.MinX - Unit.Width + 1,
                target.Tiles.MinZ - Unit.Depth + 1,
                target.Tiles.MaxX,
                target.Tiles.MaxZ
            ).Expand(distance);

    /// <summary>Gets whether the unit is at its goal, or will be after the current step.</summary>
    public bool IsAtGoal => Goal.Contains(Unit.NextTiles.MinX, Unit.NextTiles.MinZ);

    /// <summary>Calculates the path. Returns false if there is none.</summary>
    /// <param name="allowPartialPath">Whether a path that leads only nearer to the goal is sufficient.</param>
    public bool FindPath(bool allowPartialPath)
    {
        nextStep = 0;
        plannedGoal = Goal;
        bool isGoalReached = Mesh.PathFind.FindPath(Unit, plannedGoal, path);
        return isGoalReached || (allowPartialPath && path.Count > 0);
    }

    public override MoveType? Advance(float milliseconds)
    {
        float stepLength = Unit.Speed * milliseconds;
        while (true)
        {
            if (Unit.Tiles == Unit.NextTiles)
            {
                if (IsAtGoal)
                    return MoveType.Arrived;
                bool isTargetDeleted = target is not null && Mesh.FindUnit(target.Id) != target;
                if (isTargetDeleted || IsEnding || !TakeStep())
                    return MoveType.Stopped;
            }
            Vector3 nextPosition = Grid.GetPosition(Unit.NextTiles);
            float remainingDistance = MovementMath.Distance(Unit.Position, nextPosition);
            if (remainingDistance > MovementMath.PositionTolerance)
                Unit.Direction = MovementMath.GetDirection(Unit.Position, nextPosition);
            if (!MovementMath.Reaches(stepLength, remainingDistance))
            {
                Vector3 newPosition = Unit.Position + Unit.Direction * stepLength;
                Unit.Position = new(newPosition.x, nextPosition.y, newPosition.z);
                return null;
            }
            Unit.Position = nextPosition;
            stepLength = Math.Max(stepLength - remainingDistance, 0f);
            Grid.Occupy(Unit, Unit.NextTiles);
        }
    }

    /// <summary>Occupies the tiles of the next step. Returns false if there is no next step.</summary>
    bool TakeStep()
    {
        if (plannedGoal != Goal || (nextStep < path.Count && !Grid.IsFree(GetNextTiles(), Unit)))
            FindPath(allowPartialPath: true);
        if (nextStep == path.Count)
            return false;
        Grid.Occupy(Unit, Unit.Tiles, GetNextTiles());
        nextStep++;
        return true;
    }

    GridArea GetNextTiles()
    {
        var (x, z) = path[nextStep];
        return new(x, z, x + Unit.Width - 1, z + Unit.Depth - 1);
    }
}
