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
    [Py(Doc = "Adds a unit; False when its id is taken.")]
    public static bool AddUnit(PixelMesh mesh, UnitConfig unitConfig, bool isCheckValid = false) =>
        mesh.Moves?.AddUnit(unitConfig, isCheckValid) ?? false;

    [Py(Doc = "Removes a unit.")]
    public static void DeleteUnit(PixelMesh mesh, long id) => mesh.Moves?.DeleteUnit(id);

    [Py(Doc = "Where a unit is; zero for an unknown one.")]
    public static Vector3 GetUnitPosition(PixelMesh mesh, long id) => mesh.Moves?.GetUnit(id)?.Position ?? default;

    [Py(Doc = "Sets a unit's speed per second. A move to a position keeps the speed that it has begun with.")]
    public static void SetUnitSpeed(PixelMesh mesh, long id, float speed)
    {
        if (mesh.Moves?.GetUnit(id) is { } unit)
            unit.Speed = MovementMath.ToSpeedPerMillisecond(speed);
    }

    [Py(Doc = "Adds an obstacle; False when its id is taken or its type unknown.")]
    public static bool AddGadget(PixelMesh mesh, GadgetConfig gadgetConfig) => mesh.Gadgets?.AddGadget(gadgetConfig) ?? false;

    [Py(Doc = "Removes an obstacle.")]
    public static void DeleteGadget(PixelMesh mesh, long id) => mesh.Gadgets?.DeleteGadget(id);

    [Py(Doc = "Moves and turns an obstacle.")]
    public static void SetGadgetPositionAndDirection(PixelMesh mesh, long id, Vector3 position, Vector3 direction) =>
        mesh.Gadgets?.SetGadgetPositionAndDirection(id, position, direction);

    [Py(Doc = "Adds a track or replaces its points. Without data it is read from the file that its name says.")]
    public static bool AddTrack(PixelMesh mesh, string name, BorrowedRef data) => mesh.Tracks?.AddTrack(name, data) ?? false;

    [Py(Doc = "The height of the ground.")]
    public static float GetHeight(PixelMesh mesh, float x, float z) => mesh.Data?.GetHeight(new(x, 0f, z)) ?? 0f;

    [Py(Doc = "How many cells a search for a way may look at; 512 at first.")]
    public static void SetFindPathIterateThreshold(PixelMesh mesh, long threshold)
    {
        if (mesh.Moves is { } moves)
            moves.PathFind.IterateThreshold = threshold;
    }

    [Py(Doc = "Sends a unit to a position; it stops at a distance from it. A speed of 0 is the unit's own.")]
    public static bool MoveToPosition(
        PixelMesh mesh,
        long unitId,
        Vector3 position,
        float distance,
        float speed,
        long moveVersion = 0
    ) => mesh.Moves?.MoveToPosition(unitId, position, distance, speed, moveVersion) ?? false;

    [Py(Doc = "Lets a unit walk in a direction until it gets another order.")]
    public static bool MoveToByDir(PixelMesh mesh, long unitId, Vector3 direction, long moveVersion = 0) =>
        mesh.Moves?.MoveToByDir(unitId, direction, moveVersion) ?? false;

    [Py(Doc = "Sends a unit along a track: stop type 0 once, 1 back and forth, 2 round and round.")]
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

    [Py(Doc = "Lets a unit follow another at a distance.")]
    public static bool MoveToByFollow(PixelMesh mesh, long id, long targetId, float distance) =>
        mesh.Moves?.MoveToByFollow(id, targetId, distance) ?? false;

    [Py(Doc = "Stops a unit.")]
    public static void StopMove(PixelMesh mesh, long unitId, long moveVersion = 0) => mesh.Moves?.StopMove(unitId, moveVersion);

    [Py(Doc = "Puts a unit somewhere, on request on the nearest free cell.")]
    public static void SetUnitPositionAndDirection(
        PixelMesh mesh,
        long unitId,
        Vector3 position,
        Vector3 direction,
        bool isCheckValid = false,
        long moveVersion = 0
    ) => mesh.Moves?.SetUnitPositionAndDirection(unitId, position, direction, isCheckValid, moveVersion);

    [Py(Doc = "Whether a unit walks along a track.")]
    public static bool IsMoveToByTrack(PixelMesh mesh, long id, string trackName) =>
        mesh.Moves?.GetUnit(id) is { State: UnitState.MovingOnTrack } unit && unit.Track.Name == trackName;

    [Py(Doc = "Whether a unit would get anywhere on its way to a position.")]
    public static bool CheckPathToPosition(PixelMesh mesh, long id, Vector3 position) =>
        mesh.Moves?.CheckPathToPosition(id, position) ?? false;

    [Py(Doc = "The nearest free cell within a radius; the position itself when it is free or there is none.")]
    public static Vector3 GetValidPosition(PixelMesh mesh, Vector3 position, float radius) =>
        mesh.Data?.GetValidPosition(position, radius) ?? position;

    [Py(Doc = "What has happened to the units since the last call; None when nothing has.")]
    public static PyValue GetAllMoveInfo(PixelMesh mesh)
    {
        if (mesh.Moves is not { Events.Count: > 0 } moves)
            return PyValue.None;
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

    [Py(Doc = "How far a unit is on its track; None for an unknown unit.")]
    public static PyValue GetTrackMoveInfo(PixelMesh mesh, long id) =>
        mesh.Moves?.GetUnit(id) is { } unit ? UnitDescriber.DescribeTrack(unit.Track, unit.Position) : PyValue.None;

    [Py(Doc = "All units with what they do and where they are.")]
    public static PyValue GetAllUnitInfo(PixelMesh mesh) =>
        mesh.Moves is { } moves
            ? UnitDescriber.DescribeUnits(
                moves.Units,
                static unit => new(unit.Id, (int)unit.State, unit.Position, unit.Direction)
            )
            : PyValue.List();

    [Py(Doc = "The end of a straight way over the ground, or the last free place on it. The direction is levelled in place.")]
    public static Vector3 Raycast(PixelMesh mesh, Vector3 start, ref PyVector3 direction, float distance)
    {
        direction.Normalize2D();
        if (mesh.Data is not { } data)
            return default;
        data.Raycast(start, start + direction.Components * distance, out Vector3 end);
        end.y = data.GetHeight(end);
        return end;
    }

    [Py(Doc = "Whether a position is blocked or outside the map.")]
    public static bool IsObstacle(PixelMesh mesh, Vector3 position) => mesh.Data?.IsObstacle(position) ?? false;

    [Py(Doc = "The cells with all obstacles, a byte each: 0 is free.")]
    public static ReadOnlySpan<byte> GetObstacleMap(PixelMesh mesh) => mesh.Data is { } data ? data.Cells : default;

    [Py(Doc = "The map's least x.")]
    public static float GetOriginX(PixelMesh mesh) => mesh.Data?.MinX ?? 0f;

    [Py(Doc = "The map's least z.")]
    public static float GetOriginZ(PixelMesh mesh) => mesh.Data?.MinZ ?? 0f;

    [Py(Doc = "The number of pixels along x.")]
    public static int GetXSize(PixelMesh mesh) => mesh.Data?.XSize ?? 0;

    [Py(Doc = "The number of pixels along z.")]
    public static int GetZSize(PixelMesh mesh) => mesh.Data?.ZSize ?? 0;

    [Py(Doc = "How long a pixel is.")]
    public static int GetPixelSize(PixelMesh mesh) => mesh.Data?.PixelSize ?? 0;
}
