using Engine;
using Modules.Walking;

namespace Modules.TileMesh.Movements;

/// <summary>
/// A walk from tile to tile, to a place or to another unit. The tiles of the next step belong to the unit before it takes the
/// step; when they are not free any more, or the other unit has moved, it looks for another way.
/// </summary>
/// <param name="target">The other unit.</param>
/// <param name="place">The place, for the one of the unit's tiles with the least x and z.</param>
/// <param name="distance">How many tiles it may stay away.</param>
sealed class WalkMovement(TileMesh mesh, Unit unit, Unit? target, (int X, int Z) place, int distance) : Movement(mesh, unit)
{
    readonly List<(int X, int Z)> way = [];
    int steps;

    /// <summary>Where the way leads.</summary>
    GridArea plannedFor;

    public override UnitState State => target is null ? UnitState.WalkingToPosition : UnitState.WalkingToUnit;

    /// <summary>Ends the walk on the next tile.</summary>
    public bool IsEnding { get; set; }

    /// <summary>Where the unit may end, for the same of its tiles.</summary>
    GridArea Goal =>
        target is null
            ? new GridArea(place.X, place.Z, place.X, place.Z).Grow(distance)
            : new GridArea(
                target.Tiles.MinX - Unit.Width + 1,
                target.Tiles.MinZ - Unit.Depth + 1,
                target.Tiles.MaxX,
                target.Tiles.MaxZ
            ).Grow(distance);

    /// <summary>Whether it is there, or will be after the step that it is taking.</summary>
    public bool IsThere => Goal.Contains(Unit.NextTiles.MinX, Unit.NextTiles.MinZ);

    /// <summary>Looks for a way.</summary>
    /// <param name="partly">Whether one that only leads nearer will do.</param>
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

    /// <summary>Takes the tiles of the next step; false when there is none to take.</summary>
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
