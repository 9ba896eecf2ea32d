/*
 * Forwards script calls to the data, units, obstacles and tracks of a PixelMesh, which exist only
 * once a map is loaded; until then the null checks supply a fallback result. Orders to move are
 * only stored in the unit, and the next Update starts them and appends the resulting events to a
 * list that GetAllMoveInfo empties. Loading a map again replaces all four objects, so units,
 * obstacles, tracks, unread events and the search limit must be set up anew.
 */
using Engine;
using Interpreter.Binding;
using Interpreter.CApi;
using Modules.Units;
using Modules.VoskMath;
using Modules.Walking;

namespace Modules.PixelMesh;

/// <summary>
/// The module "vosk_pixel_mesh": units that walk on a map of square cells. Scripts give orders, call the mesh's Update in each
/// tick and then query the events.
/// </summary>
[PyModule("vosk_pixel_mesh")]
public static partial class PixelMeshModule
{
    /// <summary>
    /// A taken ID leaves the existing unit unchanged. The height in the config is replaced by that
    /// of the ground, and isCheckValid searches for a free cell within a radius of 10.
    /// </summary>
    [Py(Doc = "Adds a unit. Returns False if its ID is already in use.")]
    public static bool AddUnit(PixelMesh mesh, UnitConfig unitConfig, bool isCheckValid = false) =>
        mesh.Moves?.AddUnit(unitConfig, isCheckValid) ?? false;

    /// <summary>
    /// Records no event. A unit that is following the removed one stops at the next Update, because
    /// its lookup of the ID then fails.
    /// </summary>
    [Py(Doc = "Removes a unit.")]
    public static void DeleteUnit(PixelMesh mesh, long id) => mesh.Moves?.DeleteUnit(id);

    [Py(Doc = "Returns the position of a unit, or zero if the unit does not exist.")]
    public static Vector3 GetUnitPosition(PixelMesh mesh, long id) => mesh.Moves?.GetUnit(id)?.Position ?? default;

    [Py(Doc = "Sets the speed of a unit per second. A current movement to a position keeps its speed.")]
    public static void SetUnitSpeed(PixelMesh mesh, long id, float speed)
    {
        // Stored per millisecond because Update multiplies it by milliseconds. Walking by
        // direction, on a track or behind a unit reads it in each tick, whereas MoveToPosition
        // copies it when the order is given.
        if (mesh.Moves?.GetUnit(id) is { } unit)
            unit.Speed = MovementMath.ToSpeedPerMillisecond(speed);
    }

    [Py(Doc = "Adds an obstacle. Returns False if its ID is already in use or its type is unknown.")]
    public static bool AddGadget(PixelMesh mesh, GadgetConfig gadgetConfig) => mesh.Gadgets?.AddGadget(gadgetConfig) ?? false;

    [Py(Doc = "Removes an obstacle.")]
    public static void DeleteGadget(PixelMesh mesh, long id) => mesh.Gadgets?.DeleteGadget(id);

    /// <summary>
    /// An unknown ID is ignored. A unit already walking to a position keeps its path and stops if
    /// the obstacle now blocks it.
    /// </summary>
    [Py(Doc = "Moves and rotates an obstacle.")]
    public static void SetGadgetPositionAndDirection(PixelMesh mesh, long id, Vector3 position, Vector3 direction) =>
        mesh.Gadgets?.SetGadgetPositionAndDirection(id, position, direction);

    [Py(Doc = "Adds a track or replaces its points. Without data, the track is read from the file that its name specifies.")]
    public static bool AddTrack(PixelMesh mesh, string name, BorrowedRef data) => mesh.Tracks?.AddTrack(name, data) ?? false;

    [Py(Doc = "Returns the height of the ground.")]
    public static float GetHeight(PixelMesh mesh, float x, float z) => mesh.Data?.GetHeight(new(x, 0f, z)) ?? 0f;

    [Py(Doc = "Sets the maximum number of cells that a path search checks. The default is 512.")]
    public static void SetFindPathIterateThreshold(PixelMesh mesh, long threshold)
    {
        // The limit belongs to the current map's PathFind, so it has to be set after loading. A
        // search that hits it yields a path to the nearest cell found, and the movement then
        // usually ends as Stopped, not Arrived.
        if (mesh.Moves is { } moves)
            moves.PathFind.IterateThreshold = threshold;
    }

    /// <summary>
    /// Returns False and keeps the current movement if the target is blocked or already within the
    /// distance: a unit 3 away with a distance of 5 does not move. The path is searched only in the
    /// next Update, so True does not promise that one exists.
    /// </summary>
    [Py(Doc = "Moves a unit to a position until it is within the given distance. A speed of 0 selects the speed of the unit.")]
    public static bool MoveToPosition(
        PixelMesh mesh,
        long unitId,
        Vector3 position,
        float distance,
        float speed,
        long moveVersion = 0
    ) => mesh.Moves?.MoveToPosition(unitId, position, distance, speed, moveVersion) ?? false;

    /// <summary>
    /// A unit already walking this way turns without a new order, and repeating the same direction
    /// only updates the version.
    /// </summary>
    [Py(Doc = "Moves a unit in a direction until it gets another order.")]
    public static bool MoveToByDir(PixelMesh mesh, long unitId, Vector3 direction, long moveVersion = 0) =>
        mesh.Moves?.MoveToByDir(unitId, direction, moveVersion) ?? false;

    /// <summary>
    /// Repeating the name of the track the unit is already on returns True and ignores the other
    /// arguments, so its progress is kept. Events of this movement carry version 0.
    /// </summary>
    [Py(Doc = "Moves a unit along a track. The stop type is 0 for once, 1 for back and forth and 2 for a loop.")]
    public static bool MoveToByTrack(
        PixelMesh mesh,
        long id,
        string trackName,
        long stopType,
        float x,
        float y,
        float z,
        long startIndex,
        bool reverse
    ) => mesh.Moves?.MoveToByTrack(id, trackName, stopType, new(x, y, z), startIndex, reverse) ?? false;

    /// <summary>
    /// Within the distance the unit waits and records a Stopped event on arrival, but it keeps
    /// following. Beyond 100 from the target it gives up.
    /// </summary>
    [Py(Doc = "Makes a unit follow another unit at a distance.")]
    public static bool MoveToByFollow(PixelMesh mesh, long id, long targetId, float distance) =>
        mesh.Moves?.MoveToByFollow(id, targetId, distance) ?? false;

    /// <summary>
    /// An idle unit records no event. A version of 0 reports that of the interrupted order.
    /// </summary>
    [Py(Doc = "Stops a unit.")]
    public static void StopMove(PixelMesh mesh, long unitId, long moveVersion = 0) => mesh.Moves?.StopMove(unitId, moveVersion);

    /// <summary>
    /// A moving unit records two events, first Stopped with the version of its old order, then
    /// Placed with moveVersion if that is positive.
    /// </summary>
    [Py(Doc = "Places a unit, optionally on the nearest free cell.")]
    public static void SetUnitPositionAndDirection(
        PixelMesh mesh,
        long unitId,
        Vector3 position,
        Vector3 direction,
        bool isCheckValid = false,
        long moveVersion = 0
    ) => mesh.Moves?.SetUnitPositionAndDirection(unitId, position, direction, isCheckValid, moveVersion);

    /// <summary>
    /// Reads the current state, so an idle unit still yields False between MoveToByTrack and the
    /// next Update.
    /// </summary>
    [Py(Doc = "Returns whether a unit is moving along a track.")]
    public static bool IsMoveToByTrack(PixelMesh mesh, long id, string trackName) =>
        mesh.Moves?.GetUnit(id) is { State: UnitState.MovingOnTrack } unit && unit.Track.Name == trackName;

    /// <summary>
    /// Runs a full path search at once, but into a separate list, so the unit's own path is
    /// untouched.
    /// </summary>
    [Py(Doc = "Returns whether a unit can get nearer to a position.")]
    public static bool CheckPathToPosition(PixelMesh mesh, long id, Vector3 position) =>
        mesh.Moves?.CheckPathToPosition(id, position) ?? false;

    [Py(Doc = "Returns the nearest free cell within a radius, or the position itself if it is free or there is no free cell.")]
    public static Vector3 GetValidPosition(PixelMesh mesh, Vector3 position, float radius) =>
        mesh.Data?.GetValidPosition(position, radius) ?? position;

    [Py(Doc = "Returns the movement events since the last call, or None if there are none.")]
    public static PyValue GetAllMoveInfo(PixelMesh mesh)
    {
        if (mesh.Moves is not { Events.Count: > 0 } moves)
            return PyValue.None;
        // One unit can have several entries per tick, such as ReachedTrackPoint followed by Moved,
        // so their order matters.
        return Snapshot.Drain(
            moves.Events,
            static info =>
                PyValue.Dict(
                    ("id", info.UnitId),
                    ("move_type", (int)info.Type),
                    ("sub_type", info.SubType),
                    ("move_version", info.Version),
                    ("x", info.Position.x),
                    ("y", info.Position.y),
                    ("z", info.Position.z),
                    ("dir_x", info.Direction.x),
                    ("dir_y", info.Direction.y),
                    ("dir_z", info.Direction.z)
                )
        );
    }

    [Py(Doc = "Returns the progress of a unit on its track, or None if the unit does not exist.")]
    public static PyValue GetTrackMoveInfo(PixelMesh mesh, long id) =>
        mesh.Moves?.GetUnit(id) is { } unit ? UnitDescriber.DescribeTrack(unit.Track, unit.Position) : PyValue.None;

    /// <summary>
    /// A waiting order does not show in the state until the next Update.
    /// </summary>
    [Py(Doc = "Returns the state and the position of each unit.")]
    public static PyValue GetAllUnitInfo(PixelMesh mesh) =>
        mesh.Moves is { } moves
            ? UnitDescriber.DescribeUnits(
                moves.Units,
                static unit => new(unit.Id, (int)unit.State, unit.Position, unit.Direction)
            )
            : PyValue.List();

    [Py(
        Doc = "Returns the end of a straight line over the ground, or the last free position on it. Normalizes the given direction in the x-z plane."
    )]
    public static Vector3 Raycast(PixelMesh mesh, Vector3 start, ref PyVector3 direction, float distance)
    {
        // Comes before the map check, so the caller's vector is normalized even without a map.
        direction.Normalize2D();
        if (mesh.Data is not { } data)
            return default;
        // The unit-length direction makes distance a true length: from (2, 0, 3) along (0, 0, 5)
        // with distance 4, the target is (2, 0, 7). The returned flag is not needed, since end is
        // set whether or not the way is blocked.
        data.Raycast(start, start + direction.Components * distance, out Vector3 end);
        end.y = data.GetHeight(end);
        return end;
    }

    /// <summary>
    /// Without a map the result is False, so it does not show that a position can be walked on.
    /// </summary>
    [Py(Doc = "Returns whether a position is blocked or outside the map.")]
    public static bool IsObstacle(PixelMesh mesh, Vector3 position) => mesh.Data?.IsObstacle(position) ?? false;

    [Py(Doc = "Returns the cells, including all obstacles, with one byte per cell. 0 is free.")]
    public static ReadOnlySpan<byte> GetObstacleMap(PixelMesh mesh) => mesh.Data is { } data ? data.Cells : default;

    [Py(Doc = "Returns the minimum x of the map.")]
    public static float GetOriginX(PixelMesh mesh) => mesh.Data?.MinX ?? 0f;

    [Py(Doc = "Returns the minimum z of the map.")]
    public static float GetOriginZ(PixelMesh mesh) => mesh.Data?.MinZ ?? 0f;

    [Py(Doc = "Returns the number of cells along x.")]
    public static int GetXSize(PixelMesh mesh) => mesh.Data?.XSize ?? 0;

    [Py(Doc = "Returns the number of cells along z.")]
    public static int GetZSize(PixelMesh mesh) => mesh.Data?.ZSize ?? 0;

    /// <summary>
    /// The result is 0 without a map, so load one before dividing by it.
    /// </summary>
    [Py(Doc = "Returns the side length of a cell.")]
    public static int GetPixelSize(PixelMesh mesh) => mesh.Data?.PixelSize ?? 0;
}
