using Engine;
using Interpreter.Binding;
using Modules.TileMesh.Bullets;
using Modules.TileMesh.Movements;
using Modules.Walking;

namespace Modules.TileMesh;

/// <summary>A script's battle board: square tiles, the units on them and the bullets above them.</summary>
[PyType("vosk_tile_mesh.TileMesh")]
public sealed partial class TileMesh
{
    readonly Dictionary<long, Unit> units = [];
    readonly Dictionary<long, Bullet> bullets = [];

    internal Grid Grid { get; }
    internal PathFind PathFind { get; }
    internal TrackManager Tracks { get; } = new();
    internal Dictionary<long, Unit>.ValueCollection Units => units.Values;
    internal Dictionary<long, Bullet> Bullets => bullets;

    /// <summary>Gets the events since the last query of a script. The query clears the list.</summary>
    internal List<(MoveInfo Info, GridArea Tiles, GridArea NextTiles)> Events { get; } = [];

    [Py]
    public TileMesh(int width, int height, float gridSize, Vector3 origin, float angle)
    {
        if (width <= 0 || height <= 0 || !(gridSize > 0f))
            throw PyError.ValueError("The width, the height and the tile size of a board must be greater than 0.");
        Grid = new(width, height, gridSize, origin, angle);
        PathFind = new(Grid);
    }

    [Py(Doc = "Moves the units and bullets. The time since the last call is in milliseconds.")]
    public void Update(long delta)
    {
        float milliseconds = MovementMath.ClampDeltaTime(delta);
        foreach (Unit unit in units.Values)
        {
            if (unit.IsPaused || unit.Movement is not { } movement)
                continue;
            Vector3 previousPosition = unit.Position;
            if (movement.Advance(milliseconds) is { } endType)
                EndMovement(unit, endType);
            else if (unit.Position != previousPosition)
                AddEvent(unit, MoveType.Moved);
        }
        foreach (Bullet bullet in bullets.Values)
            bullet.Advance(milliseconds);
    }

    internal Unit? FindUnit(long id) => units.GetValueOrDefault(id);

    internal bool Add(UnitConfig config)
    {
        var unit = new Unit(config);
        if (!units.TryAdd(unit.Id, unit))
            return false;
        Grid.Occupy(unit, GetTilesUnder(unit));
        return true;
    }

    internal void DeleteUnit(long id)
    {
        if (units.Remove(id, out Unit? unit))
            Grid.Release(unit);
    }

    /// <summary>Creates a walk to a position without starting it. Returns null if the unit does not exist.</summary>
    /// <param name="distance">The maximum distance from the position, in tiles.</param>
    internal WalkMovement? CreateWalk(long id, Vector3 position, int distance)
    {
        if (FindUnit(id) is not { } unit)
            return null;
        GridArea tiles = Grid.GetTiles(position, unit.Width, unit.Depth);
        return new(this, unit, null, (tiles.MinX, tiles.MinZ), distance);
    }

    /// <summary>
    /// Creates a walk to another unit without starting it. The distance is at least 1, which means next to the unit. Returns
    /// null if one of the units does not exist or if both are the same.
    /// </summary>
    internal WalkMovement? CreateWalk(long id, long targetId, int distance) =>
        id != targetId && FindUnit(id) is { } unit && FindUnit(targetId) is { } target
            ? new(this, unit, target, default, Math.Max(distance, 1))
            : null;

    /// <summary>Starts a walk. Returns false if the unit is already at its goal or cannot reach it.</summary>
    /// <param name="allowPartialPath">Whether to walk as near as possible if there is no path to the goal.</param>
    internal static bool StartWalk(WalkMovement? walk, bool allowPartialPath)
    {
        if (walk is null or { IsAtGoal: true } || !walk.FindPath(allowPartialPath))
            return false;
        walk.Unit.Movement = walk;
        return true;
    }

    internal bool StartMovement(long id, MovementConfig config)
    {
        if (FindUnit(id) is not { } unit || ScriptedMovement.Create(this, unit, config) is not { } movement)
            return false;
        ReleaseStepTiles(unit);
        unit.Movement = movement;
        return true;
    }

    /// <summary>Ends the movement of a unit. Returns false if the unit was not moving.</summary>
    internal bool Stop(Unit unit)
    {
        if (unit.Movement is null)
            return false;
        EndMovement(unit, MoveType.Stopped);
        return true;
    }

    void EndMovement(Unit unit, MoveType type)
    {
        unit.Movement = null;
        ReleaseStepTiles(unit);
        AddEvent(unit, type);
    }

    internal void PlaceUnit(Unit unit, Vector3 position)
    {
        Stop(unit);
        unit.Position = position;
        Grid.Occupy(unit, GetTilesUnder(unit));
        AddEvent(unit, MoveType.Placed);
    }

    GridArea GetTilesUnder(Unit unit) => Grid.GetTiles(unit.Position, unit.Width, unit.Depth);

    /// <summary>
    /// Releases the tiles that a unit does not need any more after it has stopped during a step. The unit keeps the tiles of
    /// its last step if it is still above them, otherwise the tiles to which it was moving.
    /// </summary>
    void ReleaseStepTiles(Unit unit) => Grid.Occupy(unit, GetTilesUnder(unit) == unit.Tiles ? unit.Tiles : unit.NextTiles);

    /// <summary>
    /// Returns the distance between a unit and an area in tiles: 0 if they overlap, 1 if they are next to each other, also
    /// diagonally.
    /// </summary>
    internal static int GetTileDistance(Unit unit, GridArea area) =>
        Math.Max(
            Math.Max(area.MinX - unit.Tiles.MaxX, unit.Tiles.MinX - area.MaxX),
            Math.Max(Math.Max(area.MinZ - unit.Tiles.MaxZ, unit.Tiles.MinZ - area.MaxZ), 0)
        );

    internal void AddEvent(Unit unit, MoveType type, long subType = 0) =>
        Events.Add((new(unit.Id, type, unit.Position, unit.Direction, subType), unit.Tiles, unit.NextTiles));

    /// <summary>Adds a bullet. Returns false if the ID is taken, the type is unknown or the track does not exist.</summary>
    internal bool Add(BulletConfig config) => Bullet.Create(this, config) is { } bullet && bullets.TryAdd(config.Id, bullet);

    internal void DeleteBullet(long id) => bullets.Remove(id);

    /// <summary>
    /// Replaces a bullet with a new one that has the same ID. Does nothing if there is no such bullet or the settings are
    /// invalid.
    /// </summary>
    internal void ResetBullet(long id, BulletConfig config)
    {
        if (bullets.ContainsKey(id) && Bullet.Create(this, config) is { } bullet)
            bullets[id] = bullet;
    }
}
