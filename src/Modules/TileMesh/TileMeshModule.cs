/*
 * Lets scripts set up a board, change its units and read back what happened, through functions
 * that take the mesh and mostly a unit ID. The state lives in the TileMesh, its Grid and its
 * TrackManager; the functions here look up a unit, change it or delegate, and ignore unknown IDs
 * or answer with a neutral value. Orders and Update append to the mesh's event list, which
 * GetAllMoveInfo empties, while GetAllUnitInfo shows only the current state. Where scripts speak
 * of a tile's y, the grid uses z.
 */
using Engine;
using Interpreter.Binding;
using Interpreter.CApi;
using Modules.Units;
using Modules.Walking;

namespace Modules.TileMesh;

/// <summary>
/// The module "vosk_tile_mesh": a battle board of square tiles. Scripts give orders, call the board's Update in each tick and
/// then query the events. Diagonal neighbors have the distance 1.
/// </summary>
[PyModule("vosk_tile_mesh")]
public static partial class TileMeshModule
{
    /// <summary>
    /// If the ID is taken, the existing unit stays unchanged. The start tiles are occupied without
    /// a test whether they are free.
    /// </summary>
    [Py(Doc = "Adds a unit. Returns False if its ID is already in use.")]
    public static bool AddUnit(TileMesh mesh, UnitConfig unitConfig) => mesh.Add(unitConfig);

    /// <summary>
    /// Also releases the unit's tiles on the grid. No event is added, and events that the unit
    /// caused earlier stay in the list until they are queried.
    /// </summary>
    [Py(Doc = "Removes a unit.")]
    public static void DeleteUnit(TileMesh mesh, long id) => mesh.DeleteUnit(id);

    [Py(Doc = "Sets or clears bits of a unit's flags. With bit 1, the unit neither blocks other units nor is blocked by them.")]
    public static void SetUnitFlag(TileMesh mesh, long id, long flag, bool enable)
    {
        // Bits outside the mask keep their values: clearing flag 1 from 5 leaves 4. IsGhost reads
        // the flags anew on each access, so the change counts from the next test on.
        if (mesh.FindUnit(id) is { } unit)
            unit.Flags = enable ? unit.Flags | flag : unit.Flags & ~flag;
    }

    /// <summary>
    /// Update skips a paused unit but leaves its movement in place, so it continues the same
    /// movement when it is resumed.
    /// </summary>
    [Py(Doc = "Pauses or resumes a unit.")]
    public static void SetUnitPause(TileMesh mesh, long id, bool pause)
    {
        if (mesh.FindUnit(id) is { } unit)
            unit.IsPaused = pause;
    }

    [Py(Doc = "Moves a unit to a position immediately, even if other units occupy it.")]
    public static void SetUnitPosition(TileMesh mesh, long id, Vector3 position)
    {
        // PlaceUnit ends the movement before it sets the position, because ending it lowers the
        // unit by its height above the path, which must not alter the new position. A moving unit
        // therefore causes two events, Stopped and then Placed.
        if (mesh.FindUnit(id) is { } unit)
            mesh.PlaceUnit(unit, position);
    }

    [Py(Doc = "Sets the speed of a unit per second.")]
    public static void SetUnitSpeed(TileMesh mesh, long id, float speed)
    {
        if (mesh.FindUnit(id) is { } unit)
            unit.SpeedPerSecond = speed;
    }

    [Py(
        Doc = "Returns the tiles that a unit occupies as minimum x, minimum y, maximum x and maximum y, or zeros if the unit does not exist."
    )]
    public static PyValue GetUnitGridBoundary(TileMesh mesh, long id)
    {
        // These are the tiles on which the unit stands; the tiles of a step in progress are not
        // included. Zeros are also the answer for a unit of one tile on tile (0, 0).
        GridArea tiles = mesh.FindUnit(id)?.Tiles ?? default;
        return PyValue.Tuple(tiles.MinX, tiles.MinZ, tiles.MaxX, tiles.MaxZ);
    }

    /// <summary>
    /// The larger gap of the two axes counts. Units on x 2 to 3 and x 5 in the same row have the
    /// distance 5 - 3 = 2. The result 0 means that they overlap or that one of them does not exist.
    /// </summary>
    [Py(Doc = "Returns the distance between two units in tiles. Neighbors have the distance 1.")]
    public static int GetUnitTargetGridDistance(TileMesh mesh, long id, long targetId) =>
        mesh.FindUnit(id) is { } unit && mesh.FindUnit(targetId) is { } target ? TileMesh.GetTileDistance(unit, target.Tiles) : 0;

    /// <summary>
    /// A track must be added before a movement or bullet that names it, since creating those fails
    /// without the track.
    /// </summary>
    [Py(Doc = "Adds a track or replaces its points. Without data, the track is read from the file that its name specifies.")]
    public static bool AddTrack(TileMesh mesh, string name, BorrowedRef data) => mesh.Tracks.AddTrack(name, data);

    [Py(Doc = "Removes a track. Units that are already moving along it continue.")]
    public static void DeleteTrack(TileMesh mesh, string name) => mesh.Tracks.DeleteTrack(name);

    [Py(
        Doc = "Returns the IDs of the units that touch a shape: 1 circle (radius), 2 rectangle (width, length, heading), 3 sector (radius, angle, heading), 4 ring (inner, outer radius), 5 tiles (along x, along y). A negative faction includes all factions."
    )]
    public static List<long> SelectByType(
        TileMesh mesh,
        Vector3 position,
        float first,
        float second,
        float third,
        int type,
        long faction
    )
    {
        // Computed once, as it does not depend on the unit. The casts cut off fractions, so 2.9
        // becomes 2 tiles.
        GridArea tiles = type == 5 ? mesh.Grid.GetTiles(position, (int)first, (int)second) : default;
        var unitIds = new List<long>();
        foreach (Unit unit in mesh.Units)
        {
            // Types 1 to 4 test the unit's circle, so a unit of radius 0.5 at distance 3.4 is
            // still in a circle of radius 3. Type 5 ignores the radius and compares occupied
            // tiles, where distance 0 means overlap. Angles are in radians. An unknown type
            // selects nothing.
            bool isInside = type switch
            {
                1 => ShapeTests.IsInRing(position, unit, 0f, first),
                2 => ShapeTests.IsInRectangle(position, unit, first, second, third),
                3 => ShapeTests.IsInSector(position, unit, first, second, third),
                4 => ShapeTests.IsInRing(position, unit, first, second),
                5 => TileMesh.GetTileDistance(unit, tiles) == 0,
                _ => false,
            };
            if (isInside && (faction < 0 || faction == unit.Faction))
                unitIds.Add(unit.Id);
        }
        return unitIds;
    }

    [Py(Doc = "Disables a tile for all units, or enables it again.")]
    public static void SetGridDisable(TileMesh mesh, int gridX, int gridY, bool disable) =>
        mesh.Grid.SetDisabled(gridX, gridY, disable);

    [Py(Doc = "Returns whether a unit is on a tile or moving to it.")]
    public static bool IsGridOwner(TileMesh mesh, int gridX, int gridY, long unitId) =>
        mesh.Grid.GetUnits(gridX, gridY).Any(unit => unit.Id == unitId);

    [Py(Doc = "Returns the IDs of the units that are on a tile or moving to it.")]
    public static List<long> GetGridUnits(TileMesh mesh, int gridX, int gridY) =>
        [.. mesh.Grid.GetUnits(gridX, gridY).Select(unit => unit.Id)];

    [Py(Doc = "Returns a list of rows. Each tile is a list with two items: whether it is disabled, and the IDs of its units.")]
    public static PyValue GetGridData(TileMesh mesh)
    {
        Grid grid = mesh.Grid;
        // The data is first gathered in one flat array, row after row, and only then turned into
        // Python lists.
        var tiles = new (bool IsDisabled, List<long> Units)[grid.Rows * grid.Columns];
        for (int i = 0; i < tiles.Length; i++)
        {
            // With 4 columns, index 6 is x = 2, y = 1.
            int x = i % grid.Columns,
                y = i / grid.Columns;
            tiles[i] = (grid.IsDisabled(x, y), GetGridUnits(mesh, x, y));
        }
        var rows = PyValue.List();
        // Chunks of one row's length undo the flattening, so the outer index in the result is y
        // and the inner one x. This relies on a positive number of columns; the constructor of
        // TileMesh rejects a width of 0 or less.
        foreach (var row in tiles.Chunk(grid.Columns))
            rows.Add(
                Snapshot.DescribeAll(
                    row,
                    static tile => tile,
                    static tile =>
                    {
                        var pair = PyValue.List();
                        pair.Add(tile.IsDisabled);
                        pair.Add(PyValue.Of(tile.Units));
                        return pair;
                    }
                )
            );
        return rows;
    }

    /// <summary>
    /// Each entry holds the position and tiles from the moment of the event, not the current ones.
    /// For units larger than one tile, only the corner with the smallest coordinates is given.
    /// </summary>
    [Py(Doc = "Returns the movement events since the last call.")]
    public static PyValue GetAllMoveInfo(TileMesh mesh) =>
        Snapshot.Drain(
            mesh.Events,
            static moveEvent =>
                PyValue.Dict(
                    ("id", moveEvent.Info.UnitId),
                    ("move_type", (int)moveEvent.Info.Type),
                    ("sub_type", moveEvent.Info.SubType),
                    ("x", moveEvent.Info.Position.x),
                    ("y", moveEvent.Info.Position.y),
                    ("z", moveEvent.Info.Position.z),
                    ("grid_x", moveEvent.Tiles.MinX),
                    ("grid_y", moveEvent.Tiles.MinZ),
                    ("next_grid_x", moveEvent.NextTiles.MinX),
                    ("next_grid_y", moveEvent.NextTiles.MinZ)
                )
        );

    /// <summary>
    /// The state is cast to int in the first step, so scripts receive the number of the UnitState.
    /// A paused unit still reports the state of its movement.
    /// </summary>
    [Py(Doc = "Returns the state and the position of each unit.")]
    public static PyValue GetAllUnitInfo(TileMesh mesh) =>
        Snapshot.DescribeAll(
            mesh.Units,
            static unit => (unit.Id, State: (int)unit.State, unit.Position),
            static unit =>
                PyValue.Dict(
                    ("id", unit.Id),
                    ("state", unit.State),
                    ("x", unit.Position.x),
                    ("y", unit.Position.y),
                    ("z", unit.Position.z)
                )
        );
}
