using Engine;
using Interpreter.Binding;

namespace Modules.Aoi;

/// <summary>
/// A flat map of square cells that determines which units see each other. A unit sees the units in its own cell and in the eight
/// neighboring cells whose masks match its interest mask. A global unit sees the entire map and is visible from everywhere.
/// </summary>
/// <remarks>
/// Visibility depends only on the cells, so it is calculated when a script requests it. A move only records which units are
/// affected, which keeps thousands of moving units cheap.
/// </remarks>
[PyType("vosk_aoi.AOI")]
public sealed partial class AOI
{
    readonly GridAOISystem grid;
    readonly Dictionary<long, Unit> units = [];
    readonly List<Unit> globalUnits = [];

    /// <summary>
    /// The IDs of the units whose visibility changed since the last call of <see cref="TakeChanged"/>. Each call starts a new
    /// round.
    /// </summary>
    readonly HashSet<long> changed = [];
    int round = 1;

    // Reused buffers for results.
    readonly List<Unit> near = [];
    readonly List<long> taken = [];
    readonly Sight sight = new();

    [Py]
    public AOI(long width, long height, long gridPix) => grid = new(width, height, gridPix);

    public bool Add(UnitConfig config)
    {
        var unit = new Unit(config);
        if (!units.TryAdd(unit.Id, unit))
            return false;
        if (unit.IsGlobal)
            globalUnits.Add(unit);
        else if (grid.TryFind(config.Position, out Cell cell))
            grid.Put(unit, cell);
        CollectNear(unit);
        NoteChanges(unit);
        return true;
    }

    public void Delete(long id)
    {
        if (!units.Remove(id, out Unit? unit))
            return;
        CollectNear(unit);
        NoteChanges(unit);
        globalUnits.Remove(unit);
        grid.Take(unit);
    }

    /// <summary>
    /// Moves a unit. A unit that was added outside the map enters it with its first move to a position inside. Returns false if
    /// the unit is unknown or global, or if the position is outside the map.
    /// </summary>
    public bool Move(long id, Vector3 position)
    {
        if (!units.TryGetValue(id, out Unit? unit) || unit.IsGlobal || !grid.TryFind(position, out Cell cell))
            return false;
        Cell old = unit.Cell;
        if (cell == old)
            return true;
        grid.Take(unit);
        near.Clear();
        grid.Collect(old, except: cell, near);
        grid.Collect(cell, except: old, near);
        if (old == Cell.None)
            near.AddRange(globalUnits);
        NoteChanges(unit);
        grid.Put(unit, cell);
        return true;
    }

    /// <summary>
    /// Returns which units a unit sees and which units see it, or null if the ID is unknown. The result is valid until the next
    /// call.
    /// </summary>
    internal Sight? Look(long id)
    {
        if (!units.TryGetValue(id, out Unit? unit))
            return null;
        CollectNear(unit);
        sight.InterestMe.Clear();
        sight.MeInterest.Clear();
        foreach (Unit other in near)
        {
            if (other.WantsToSee(unit))
                sight.InterestMe.Add(other.Id);
            if (unit.WantsToSee(other))
                sight.MeInterest.Add(other.Id);
        }
        unit.Seen.Update(sight.MeInterest, sight.Added, sight.Deleted);
        return sight;
    }

    /// <summary>
    /// Returns the IDs of the units whose visibility changed since the last call. The list is valid until the next call.
    /// </summary>
    internal List<long> TakeChanged()
    {
        taken.Clear();
        taken.AddRange(changed);
        changed.Clear();
        round++;
        return taken;
    }

    /// <summary>Collects the units that are near enough to see a unit or to be seen by it.</summary>
    void CollectNear(Unit unit)
    {
        near.Clear();
        if (unit.IsGlobal)
        {
            foreach (Unit other in units.Values)
                if (other.IsPlaced)
                    near.Add(other);
        }
        else if (unit.IsPlaced)
        {
            grid.Collect(unit.Cell, except: Cell.None, near);
            near.AddRange(globalUnits);
        }
        near.Remove(unit);
    }

    /// <summary>Marks a unit and each collected unit as changed if one of the two sees the other.</summary>
    void NoteChanges(Unit unit)
    {
        foreach (Unit other in near)
        {
            if (!unit.WantsToSee(other) && !other.WantsToSee(unit))
                continue;
            Note(unit);
            Note(other);
        }
    }

    void Note(Unit unit)
    {
        if (unit.ReportedIn == round)
            return;
        unit.ReportedIn = round;
        changed.Add(unit.Id);
    }
}
