using Engine;
using Interpreter.Binding;
using Modules.TileMesh.Movements;
using Modules.Walking;

namespace Modules.TileMesh;

// The orders to units, and queries for positions to which units could move.
partial class TileMeshModule
{
    [Py(Doc = "Sends a unit tile by tile to within a distance of a position; on request as near as it gets.")]
    public static bool MoveToPosition(TileMesh mesh, long id, Vector3 position, int distance, bool partly) =>
        TileMesh.StartWalk(mesh.CreateWalk(id, position, distance), partly);

    [Py(Doc = "The same to another unit, after which it walks when that one moves. A distance of 1 is next to it.")]
    public static bool MoveToUnit(TileMesh mesh, long id, long targetId, int distance, bool partly) =>
        TileMesh.StartWalk(mesh.CreateWalk(id, targetId, distance), partly);

    [Py(Doc = "Starts a movement of some type; False when there is no such type or track.")]
    public static bool MoveToByType(TileMesh mesh, long id, MovementConfig movementConfig) =>
        mesh.StartMovement(id, movementConfig);

    [Py(Doc = "Sends a unit straight to a position. What is in the way stops it.")]
    public static bool MoveToPositionStraight(TileMesh mesh, long id, Vector3 position) =>
        mesh.StartMovement(id, new MovementConfig { MovementType = 1, TargetPosition = position });

    [Py(Doc = "Whether a unit is within a distance of a position.")]
    public static bool CheckToPosition(TileMesh mesh, long id, Vector3 position, int distance) =>
        mesh.CreateWalk(id, position, distance) is { IsAtGoal: true };

    [Py(Doc = "Whether a unit is within a distance of another.")]
    public static bool CheckToUnit(TileMesh mesh, long id, long targetId, int distance) =>
        mesh.CreateWalk(id, targetId, distance) is { IsAtGoal: true };

    [Py(Doc = "Whether a unit would get any nearer to a position than it is, down to a distance.")]
    public static bool CheckPathToPosition(TileMesh mesh, long id, Vector3 position, int distance) =>
        mesh.CreateWalk(id, position, distance)?.FindPath(allowPartialPath: true) ?? false;

    [Py(Doc = "Whether a unit would get any nearer to another than it is, down to a distance.")]
    public static bool CheckPathToUnit(TileMesh mesh, long id, long targetId, int distance) =>
        mesh.CreateWalk(id, targetId, distance)?.FindPath(allowPartialPath: true) ?? false;

    [Py(Doc = "Stops a unit; False when it was not moving.")]
    public static bool StopMove(TileMesh mesh, long id) => mesh.FindUnit(id) is { } unit && mesh.Stop(unit);

    [Py(Doc = "Lets a unit that walks take its last step; False when it does not walk.")]
    public static bool StopMoveAtNextPosition(TileMesh mesh, long id)
    {
        if (mesh.FindUnit(id)?.Movement is not Movements.WalkMovement walk)
            return false;
        walk.IsEnding = true;
        return true;
    }

    [Py(Doc = "So many free tiles within a distance, by chance.")]
    public static List<Vector3> GetRandomPositionInDistance(TileMesh mesh, Vector3 position, int distance, uint count)
    {
        Vector3[] positions = [.. TileFinder.FindInside(mesh.Grid, TileFinder.GetAreaAround(mesh.Grid, position, distance))];
        System.Random.Shared.Shuffle(positions);
        return [.. positions.Take((int)Math.Min(count, int.MaxValue))];
    }

    [Py(Doc = "The nearest free tiles within a distance, so many, of those that lie ahead in a direction.")]
    public static List<Vector3> GetNearestPositionInDistanceByDir(
        TileMesh mesh,
        Vector3 position,
        Vector3 direction,
        int distance,
        uint count
    )
    {
        List<Vector3> candidates = TileFinder.FindInside(mesh.Grid, TileFinder.GetAreaAround(mesh.Grid, position, distance));
        candidates.RemoveAll(candidate => Vector3.Dot(MovementMath.GetDirection(position, candidate), direction) <= 0f);
        return candidates.TakeNearest(position, count);
    }

    [Py(Doc = "The nearest free tiles within a distance, so many.")]
    public static List<Vector3> GetNearestPositionInDistance(TileMesh mesh, Vector3 position, int distance, uint count) =>
        TileFinder.FindInside(mesh.Grid, TileFinder.GetAreaAround(mesh.Grid, position, distance)).TakeNearest(position, count);

    [Py(Doc = "The nearest free tiles that are farther away than a distance, so many.")]
    public static List<Vector3> GetNearestPositionOutDistance(TileMesh mesh, Vector3 position, int distance, uint count) =>
        TileFinder.FindOutside(mesh.Grid, TileFinder.GetAreaAround(mesh.Grid, position, distance)).TakeNearest(position, count);

    [Py(
        Doc = "The tile within a distance of a unit that is nearest to a position, on request a free one; the position when there is none."
    )]
    public static Vector3 GetNearestPositionToUnit(TileMesh mesh, Vector3 position, long id, int distance, bool isCheckValid)
    {
        if (mesh.FindUnit(id) is not { } unit)
            return position;
        List<Vector3> positions = TileFinder
            .FindInside(mesh.Grid, unit.Tiles.Expand(distance), isCheckValid)
            .TakeNearest(position, 1);
        return positions.Count > 0 ? positions[0] : position;
    }
}
