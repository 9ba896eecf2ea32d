using Engine;
using Interpreter.Binding;

namespace Modules.Aoi;

/// <summary>
/// A flat map of square cells on which units see each other: a unit sees those in its own cell and the eight around it that it
/// wants to see. A global unit sees the whole map and is seen from everywhere.
/// </summary>
/// <remarks>
/// Who sees whom follows from the cells alone, so it is worked out when a script asks. A move only notes for whom something
/// has changed, which keeps thousands of moving units cheap.
/// </remarks>
[PyType("vosk_aoi.AOI")]
public sealed partial class AOI
{
    readonly GridAOISystem grid;
    readonly Dictionary<long, Unit> units = [];
    readonly List<Unit> globalUnits = [];

    /// <summary>For whom something has changed since a script last asked. Each such span is a round.</summary>
    readonly HashSet<long> changed = [];
    int round = 1;

    // What the answers are made in.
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

    /// <summary>A unit that was added outside the map comes onto it with its first move inside.</summary>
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

    /// <summary>What a unit sees now; null for an unknown one. The answer is valid until the next.</summary>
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

    /// <summary>The units for which something has changed since the last call. The answer is valid until the next.</summary>
    internal List<long> TakeChanged()
    {
        taken.Clear();
        taken.AddRange(changed);
        changed.Clear();
        round++;
        return taken;
    }

    /// <summary>Collects the units that a unit could see, without itself.</summary>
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

    /// <summary>Notes that a unit and those near it have met or parted.</summary>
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
