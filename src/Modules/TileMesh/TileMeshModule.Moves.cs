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
        TileMesh.Begin(mesh.WalkTo(id, position, distance), partly);

    [Py(Doc = "The same to another unit, after which it walks when that one moves. A distance of 1 is next to it.")]
    public static bool MoveToUnit(TileMesh mesh, long id, long targetId, int distance, bool partly) =>
        TileMesh.Begin(mesh.WalkTo(id, targetId, distance), partly);

    [Py(Doc = "Starts a movement of some type; False when there is no such type or track.")]
    public static bool MoveToByType(TileMesh mesh, long id, MovementConfig movementConfig) => mesh.Move(id, movementConfig);

    [Py(Doc = "Sends a unit straight to a position. What is in the way stops it.")]
    public static bool MoveToPositionStraight(TileMesh mesh, long id, Vector3 position) =>
        mesh.Move(id, new MovementConfig { MovementType = 1, TargetPosition = position });

    [Py(Doc = "Whether a unit is within a distance of a position.")]
    public static bool CheckToPosition(TileMesh mesh, long id, Vector3 position, int distance) =>
        mesh.WalkTo(id, position, distance) is { IsThere: true };

    [Py(Doc = "Whether a unit is within a distance of another.")]
    public static bool CheckToUnit(TileMesh mesh, long id, long targetId, int distance) =>
        mesh.WalkTo(id, targetId, distance) is { IsThere: true };

    [Py(Doc = "Whether a unit would get any nearer to a position than it is, down to a distance.")]
    public static bool CheckPathToPosition(TileMesh mesh, long id, Vector3 position, int distance) =>
        mesh.WalkTo(id, position, distance)?.Plan(partly: true) ?? false;

    [Py(Doc = "Whether a unit would get any nearer to another than it is, down to a distance.")]
    public static bool CheckPathToUnit(TileMesh mesh, long id, long targetId, int distance) =>
        mesh.WalkTo(id, targetId, distance)?.Plan(partly: true) ?? false;

    [Py(Doc = "Stops a unit; False when it was not moving.")]
    public static bool StopMove(TileMesh mesh, long id) => mesh.Find(id) is { } unit && mesh.Stop(unit);

    [Py(Doc = "Lets a unit that walks take its last step; False when it does not walk.")]
    public static bool StopMoveAtNextPosition(TileMesh mesh, long id)
    {
        if (mesh.Find(id)?.Movement is not Movements.WalkMovement walk)
            return false;
        walk.IsEnding = true;
        return true;
    }

    [Py(Doc = "So many free tiles within a distance, by chance.")]
    public static List<Vector3> GetRandomPositionInDistance(TileMesh mesh, Vector3 position, int distance, uint count)
    {
        Vector3[] places = [.. Places.Inside(mesh.Grid, Places.Around(mesh.Grid, position, distance))];
        System.Random.Shared.Shuffle(places);
        return [.. places.Take((int)Math.Min(count, int.MaxValue))];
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
        List<Vector3> places = Places.Inside(mesh.Grid, Places.Around(mesh.Grid, position, distance));
        places.RemoveAll(place => Vector3.Dot(Ground.Towards(position, place), direction) <= 0f);
        return places.Nearest(position, count);
    }

    [Py(Doc = "The nearest free tiles within a distance, so many.")]
    public static List<Vector3> GetNearestPositionInDistance(TileMesh mesh, Vector3 position, int distance, uint count) =>
        Places.Inside(mesh.Grid, Places.Around(mesh.Grid, position, distance)).Nearest(position, count);

    [Py(Doc = "The nearest free tiles that are farther away than a distance, so many.")]
    public static List<Vector3> GetNearestPositionOutDistance(TileMesh mesh, Vector3 position, int distance, uint count) =>
        Places.Outside(mesh.Grid, Places.Around(mesh.Grid, position, distance)).Nearest(position, count);

    [Py(
        Doc = "The tile within a distance of a unit that is nearest to a position, on request a free one; the position when there is none."
    )]
    public static Vector3 GetNearestPositionToUnit(TileMesh mesh, Vector3 position, long id, int distance, bool isCheckValid)
    {
        if (mesh.Find(id) is not { } unit)
            return position;
        List<Vector3> places = Places.Inside(mesh.Grid, unit.Tiles.Grow(distance), isCheckValid).Nearest(position, 1);
        return places.Count > 0 ? places[0] : position;
    }
}
