/*
 * Turns script orders into movements of units and answers questions about reachable places. Walk
 * orders create a WalkMovement and hand it to StartWalk, which makes it the unit's movement only
 * after a path was found. The check functions create the same kind of walk but drop it, so the
 * unit keeps its current movement. The position queries let TileFinder collect tile centers in a
 * square area and then filter, shuffle or sort them. An unknown unit ID leads to False, or to the
 * given position, instead of an error.
 */
using Engine;
using Interpreter.Binding;
using Modules.TileMesh.Movements;
using Modules.Walking;

namespace Modules.TileMesh;

// The orders to units, and queries for positions to which units could move.
partial class TileMeshModule
{
    /// <summary>
    /// Also returns False if the unit is already within the distance, because StartWalk rejects a
    /// walk that is at its goal. CheckToPosition tells this case from an unreachable goal.
    /// </summary>
    [Py(Doc = "Moves a unit from tile to tile until it is within a distance of a position, optionally only as near as possible.")]
    public static bool MoveToPosition(TileMesh mesh, long id, Vector3 position, int distance, bool partly) =>
        TileMesh.StartWalk(mesh.CreateWalk(id, position, distance), partly);

    /// <summary>
    /// CreateWalk raises a distance below 1 to 1 and returns null if both IDs are the same, so a
    /// unit cannot be sent to itself.
    /// </summary>
    [Py(Doc = "Moves a unit to another unit and follows it if it moves on the way. The distance 1 means next to it.")]
    public static bool MoveToUnit(TileMesh mesh, long id, long targetId, int distance, bool partly) =>
        TileMesh.StartWalk(mesh.CreateWalk(id, targetId, distance), partly);

    /// <summary>
    /// StartMovement creates the new movement before it touches the old one, so a rejected config
    /// leaves the unit moving as before. On success it adds no Stopped event for the movement that
    /// it replaces.
    /// </summary>
    [Py(Doc = "Starts a movement. Returns False if its type or track does not exist.")]
    public static bool MoveToByType(TileMesh mesh, long id, MovementConfig movementConfig) =>
        mesh.StartMovement(id, movementConfig);

    [Py(Doc = "Moves a unit straight to a position. A blocked tile stops it.")]
    public static bool MoveToPositionStraight(TileMesh mesh, long id, Vector3 position) =>
        mesh.StartMovement(id, new MovementConfig { MovementType = 1, TargetPosition = position });

    [Py(Doc = "Returns whether a unit is within a distance of a position.")]
    public static bool CheckToPosition(TileMesh mesh, long id, Vector3 position, int distance) =>
        mesh.CreateWalk(id, position, distance) is { IsAtGoal: true };

    [Py(Doc = "Returns whether a unit is within a distance of another unit.")]
    public static bool CheckToUnit(TileMesh mesh, long id, long targetId, int distance) =>
        mesh.CreateWalk(id, targetId, distance) is { IsAtGoal: true };

    /// <summary>
    /// Partial paths are allowed here, so True does not promise that the goal itself can be
    /// reached.
    /// </summary>
    [Py(Doc = "Returns whether a unit can get nearer to a position, until it is within the given distance.")]
    public static bool CheckPathToPosition(TileMesh mesh, long id, Vector3 position, int distance) =>
        mesh.CreateWalk(id, position, distance)?.FindPath(allowPartialPath: true) ?? false;

    [Py(Doc = "Returns whether a unit can get nearer to another unit, until it is within the given distance.")]
    public static bool CheckPathToUnit(TileMesh mesh, long id, long targetId, int distance) =>
        mesh.CreateWalk(id, targetId, distance)?.FindPath(allowPartialPath: true) ?? false;

    [Py(Doc = "Stops a unit. Returns False if it was not moving.")]
    public static bool StopMove(TileMesh mesh, long id) => mesh.FindUnit(id) is { } unit && mesh.Stop(unit);

    /// <summary>
    /// Only sets a mark on the walk. The unit keeps its movement until the walk ends itself in a
    /// later Update, whereas StopMove ends any movement at once and adds the Stopped event.
    /// </summary>
    [Py(Doc = "Ends the walk of a unit on the next tile. Returns False if the unit is not walking.")]
    public static bool StopMoveAtNextPosition(TileMesh mesh, long id)
    {
        if (mesh.FindUnit(id)?.Movement is not Movements.WalkMovement walk)
            return false;
        walk.IsEnding = true;
        return true;
    }

    [Py(Doc = "Returns random free tiles within a distance, up to the given number.")]
    public static List<Vector3> GetRandomPositionInDistance(TileMesh mesh, Vector3 position, int distance, uint count)
    {
        // The area is a square that includes the center tile: distance 1 covers up to 3 x 3 = 9
        // tiles, fewer at the border or where tiles are not free.
        Vector3[] positions = [.. TileFinder.FindInside(mesh.Grid, TileFinder.GetAreaAround(mesh.Grid, position, distance))];
        System.Random.Shared.Shuffle(positions);
        // Taking the start of a shuffled array means that no tile is returned twice. Without
        // Math.Min, a count above int.MaxValue would turn negative in the cast and Take would
        // return nothing.
        return [.. positions.Take((int)Math.Min(count, int.MaxValue))];
    }

    [Py(Doc = "Returns the nearest free tiles within a distance that are ahead in a direction, up to the given number.")]
    public static List<Vector3> GetNearestPositionInDistanceByDir(
        TileMesh mesh,
        Vector3 position,
        Vector3 direction,
        int distance,
        uint count
    )
    {
        List<Vector3> candidates = TileFinder.FindInside(mesh.Grid, TileFinder.GetAreaAround(mesh.Grid, position, distance));
        // A product of 0 is removed too, so tiles exactly sideways do not count as ahead. With the
        // direction (1, 0, 0), a tile straight along z is dropped and one diagonally forward
        // stays.
        candidates.RemoveAll(candidate => Vector3.Dot(MovementMath.GetDirection(position, candidate), direction) <= 0f);
        return candidates.TakeNearest(position, count);
    }

    [Py(Doc = "Returns the nearest free tiles within a distance, up to the given number.")]
    public static List<Vector3> GetNearestPositionInDistance(TileMesh mesh, Vector3 position, int distance, uint count) =>
        TileFinder.FindInside(mesh.Grid, TileFinder.GetAreaAround(mesh.Grid, position, distance)).TakeNearest(position, count);

    /// <summary>
    /// Searches the whole board and leaves out the square: for distance 2 around tile (5, 5), the
    /// tiles from 3 to 7 on both axes are excluded.
    /// </summary>
    [Py(Doc = "Returns the nearest free tiles beyond a distance, up to the given number.")]
    public static List<Vector3> GetNearestPositionOutDistance(TileMesh mesh, Vector3 position, int distance, uint count) =>
        TileFinder.FindOutside(mesh.Grid, TileFinder.GetAreaAround(mesh.Grid, position, distance)).TakeNearest(position, count);

    [Py(
        Doc = "Returns the tile within a distance of a unit that is nearest to a position, optionally only a free one, or the position if there is none."
    )]
    public static Vector3 GetNearestPositionToUnit(TileMesh mesh, Vector3 position, long id, int distance, bool isCheckValid)
    {
        if (mesh.FindUnit(id) is not { } unit)
            return position;
        // The area grows from all tiles of the unit, not from its center: a unit on (4, 4) to (5,
        // 5) with distance 1 gives (3, 3) to (6, 6). Unless only free tiles are wanted, the tiles
        // under the unit are candidates as well.
        List<Vector3> positions = TileFinder
            .FindInside(mesh.Grid, unit.Tiles.Expand(distance), isCheckValid)
            .TakeNearest(position, 1);
        return positions.Count > 0 ? positions[0] : position;
    }
}
