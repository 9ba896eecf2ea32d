using Engine;
using Modules.Walking;

namespace Modules.TileMesh.Movements;

/// <summary>
/// A walk from tile to tile, to a position or to another unit. The unit occupies the tiles of its next step before it takes the
/// step. If these tiles are blocked or the other unit has moved, the unit finds a new path.
/// </summary>
/// <param name="target">The unit to walk to, or null.</param>
/// <param name="place">
/// The target tile if there is no target unit. It applies to the unit's tile with the minimum x and z.
/// </param>
/// <param name="distance">The maximum distance from the target, in tiles.</param>
sealed class WalkMovement(TileMesh mesh, Unit unit, Unit? target, (int X, int Z) place, int distance) : Movement(mesh, unit)
{
    readonly List<(int X, int Z)> way = [];
    int steps;

    /// <summary>The goal for which the path was calculated.</summary>
    GridArea plannedFor;

    public override UnitState State => target is null ? UnitState.WalkingToPosition : UnitState.WalkingToUnit;

    /// <summary>Gets or sets whether the walk ends on the next tile.</summary>
    public bool IsEnding { get; set; }

    /// <summary>Gets the tiles on which the unit may end. They apply to the unit's tile with the minimum x and z.</summary>
    GridArea Goal =>
        target is null
            ? new GridArea(place.X, place.Z, place.X, place.Z).Grow(distance)
            : new GridArea(
                target.Tiles.MinX - Unit.Width + 1,
                target.Tiles.MinZ - Unit.Depth + 1,
                target.Tiles.MaxX,
                target.Tiles.MaxZ
            ).Grow(distance);

    /// <summary>Gets whether the unit is at its goal, or will be after the current step.</summary>
    public bool IsThere => Goal.Contains(Unit.NextTiles.MinX, Unit.NextTiles.MinZ);

    /// <summary>Calculates the path. Returns false if there is none.</summary>
    /// <param name="partly">Whether a path that leads only nearer to the goal is sufficient.</param>
    public bool Plan(bool partly)
    {
        steps = 0;
        plannedFor = Goal;
        bool found = Mesh.PathFind.Find(Unit, plannedFor, way);
        return found || (partly && way.Count > 0);
    }

    public override MoveType? Advance(float milliseconds)
    {
        float step = Unit.Speed * milliseconds;
        while (true)
        {
            if (Unit.Tiles == Unit.NextTiles)
            {
                if (IsThere)
                    return MoveType.Arrived;
                bool isTargetGone = target is not null && Mesh.Find(target.Id) != target;
                if (isTargetGone || IsEnding || !TakeStep())
                    return MoveType.Stopped;
            }
            Vector3 aim = Grid.GetPosition(Unit.NextTiles);
            float rest = Ground.Distance(Unit.Position, aim);
            if (rest > Ground.Near)
                Unit.Direction = Ground.Towards(Unit.Position, aim);
            if (!Ground.Reaches(step, rest))
            {
                Vector3 next = Unit.Position + Unit.Direction * step;
                Unit.Position = new(next.x, aim.y, next.z);
                return null;
            }
            Unit.Position = aim;
            step = Math.Max(step - rest, 0f);
            Grid.Occupy(Unit, Unit.NextTiles);
        }
    }

    /// <summary>Occupies the tiles of the next step. Returns false if there is no next step.</summary>
    bool TakeStep()
    {
        if (plannedFor != Goal || (steps < way.Count && !Grid.IsFree(Next(), Unit)))
            Plan(partly: true);
        if (steps == way.Count)
            return false;
        Grid.Occupy(Unit, Unit.Tiles, Next());
        steps++;
        return true;
    }

    GridArea Next()
    {
        var (x, z) = way[steps];
        return new(x, z, x + Unit.Width - 1, z + Unit.Depth - 1);
    }
}
