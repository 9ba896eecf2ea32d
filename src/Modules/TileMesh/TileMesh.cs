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

    [Py(Doc = "Moves the units and bullets on by so many milliseconds.")]
    public void Update(long delta)
    {
        float milliseconds = Ground.Time(delta);
        foreach (Unit unit in units.Values)
        {
            if (unit.IsPaused || unit.Movement is not { } movement)
                continue;
            Vector3 before = unit.Position;
            if (movement.Advance(milliseconds) is { } end)
                End(unit, end);
            else if (unit.Position != before)
                Tell(unit, MoveType.Moved);
        }
        foreach (Bullet bullet in bullets.Values)
            bullet.Advance(milliseconds);
    }

    internal Unit? Find(long id) => units.GetValueOrDefault(id);

    internal bool Add(UnitConfig config)
    {
        var unit = new Unit(config);
        if (!units.TryAdd(unit.Id, unit))
            return false;
        Grid.Occupy(unit, TilesUnder(unit));
        return true;
    }

    internal void DeleteUnit(long id)
    {
        if (units.Remove(id, out Unit? unit))
            Grid.Leave(unit);
    }

    /// <summary>Creates a walk to a position without starting it. Returns null if the unit does not exist.</summary>
    /// <param name="distance">The maximum distance from the position, in tiles.</param>
    internal WalkMovement? WalkTo(long id, Vector3 position, int distance)
    {
        if (Find(id) is not { } unit)
            return null;
        GridArea tiles = Grid.GetTiles(position, unit.Width, unit.Depth);
        return new(this, unit, null, (tiles.MinX, tiles.MinZ), distance);
    }

    /// <summary>
    /// Creates a walk to another unit without starting it. The distance is at least 1, which means next to the unit.
    /// </summary>
    internal WalkMovement? WalkTo(long id, long targetId, int distance) =>
        id != targetId && Find(id) is { } unit && Find(targetId) is { } target
            ? new(this, unit, target, default, Math.Max(distance, 1))
            : null;

    /// <summary>Starts a walk. Returns false if the unit is already at its goal or cannot reach it.</summary>
    /// <param name="partly">Whether to walk as near as possible if there is no path to the goal.</param>
    internal static bool Begin(WalkMovement? walk, bool partly)
    {
        if (walk is null or { IsThere: true } || !walk.Plan(partly))
            return false;
        walk.Unit.Movement = walk;
        return true;
    }

    internal bool Move(long id, MovementConfig config)
    {
        if (Find(id) is not { } unit || ScriptedMovement.Make(this, unit, config) is not { } movement)
            return false;
        Settle(unit);
        unit.Movement = movement;
        return true;
    }

    /// <summary>Ends the movement of a unit. Returns false if the unit was not moving.</summary>
    internal bool Stop(Unit unit)
    {
        if (unit.Movement is null)
            return false;
        End(unit, MoveType.Stopped);
        return true;
    }

    void End(Unit unit, MoveType type)
    {
        unit.Movement = null;
        Settle(unit);
        Tell(unit, type);
    }

    internal void Put(Unit unit, Vector3 position)
    {
        Stop(unit);
        unit.Position = position;
        Grid.Occupy(unit, TilesUnder(unit));
        Tell(unit, MoveType.Placed);
    }

    GridArea TilesUnder(Unit unit) => Grid.GetTiles(unit.Position, unit.Width, unit.Depth);

    /// <summary>
    /// Releases a part of the tiles when a unit stops during a step. The unit keeps the tiles on which it stands. During a
    /// diagonal step it may be above a corner of other tiles; it then keeps the tiles to which it was moving.
    /// </summary>
    void Settle(Unit unit) => Grid.Occupy(unit, TilesUnder(unit) == unit.Tiles ? unit.Tiles : unit.NextTiles);

    /// <summary>
    /// Returns the distance between a unit and an area in tiles: 0 if they overlap, 1 if they are next to each other, also
    /// diagonally.
    /// </summary>
    internal static int Distance(Unit unit, GridArea area) =>
        Math.Max(
            Math.Max(area.MinX - unit.Tiles.MaxX, unit.Tiles.MinX - area.MaxX),
            Math.Max(Math.Max(area.MinZ - unit.Tiles.MaxZ, unit.Tiles.MinZ - area.MaxZ), 0)
        );

    internal void Tell(Unit unit, MoveType type, long subType = 0) =>
        Events.Add((new(unit.Id, type, unit.Position, unit.Direction, subType), unit.Tiles, unit.NextTiles));

    /// <summary>Adds a bullet. Returns false if the ID is taken, the type is unknown or the track does not exist.</summary>
    internal bool Add(BulletConfig config) => Bullet.Make(this, config) is { } bullet && bullets.TryAdd(config.Id, bullet);

    internal void DeleteBullet(long id) => bullets.Remove(id);

    /// <summary>Replaces a bullet with a new one that has the same ID.</summary>
    internal void Reset(long id, BulletConfig config)
    {
        if (bullets.ContainsKey(id) && Bullet.Make(this, config) is { } bullet)
            bullets[id] = bullet;
    }
}
