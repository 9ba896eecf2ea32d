using Engine;
using Interpreter.Binding;

namespace Modules.Aoi;

/// <summary>
/// A flat map of square cells that determines which units see each other. A unit sees another unit if the mask of the other unit
/// matches its interest mask and both are in the same cell or in neighboring cells. For global units, the distance does not
/// matter.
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

    /// <summary>The IDs of the units whose visibility changed since the last call of <see cref="TakeChangedIds"/>.</summary>
    readonly HashSet<long> changedIds = [];

    /// <summary>
    /// The number of the current period, which ends with the next call of <see cref="TakeChangedIds"/>. A unit is added to
    /// <see cref="changedIds"/> only once per period.
    /// </summary>
    int period = 1;

    // Reused buffers for results.
    readonly List<Unit> nearbyUnits = [];
    readonly List<long> reportedIds = [];
    readonly Visibility visibility = new();

    [Py]
    public AOI(long width, long height, long gridPix) => grid = new(width, height, gridPix);

    public bool Add(UnitConfig config)
    {
        var unit = new Unit(config);
        if (!units.TryAdd(unit.Id, unit))
            return false;
        if (unit.IsGlobal)
            globalUnits.Add(unit);
        else if (grid.TryGetCell(config.Position, out Cell cell))
            grid.Add(unit, cell);
        CollectNearbyUnits(unit);
        MarkVisibilityChanges(unit);
        return true;
    }

    public void Delete(long id)
    {
        if (!units.Remove(id, out Unit? unit))
            return;
        CollectNearbyUnits(unit);
        MarkVisibilityChanges(unit);
        globalUnits.Remove(unit);
        grid.Remove(unit);
    }

    /// <summary>
    /// Moves a unit. A unit that was added outside the map enters it with its first move to a position inside. Returns false if
    /// the unit is unknown or global, or if the position is outside the map.
    /// </summary>
    public bool Move(long id, Vector3 position)
    {
        if (!units.TryGetValue(id, out Unit? unit) || unit.IsGlobal || !grid.TryGetCell(position, out Cell cell))
            return false;
        Cell oldCell = unit.Cell;
        if (cell == oldCell)
            return true;
        grid.Remove(unit);
        nearbyUnits.Clear();
        grid.Collect(oldCell, except: cell, nearbyUnits);
        grid.Collect(cell, except: oldCell, nearbyUnits);
        if (oldCell == Cell.None)
            nearbyUnits.AddRange(globalUnits);
        MarkVisibilityChanges(unit);
        grid.Add(unit, cell);
        return true;
    }

    /// <summary>
    /// Returns which units a unit sees and which units see it, or null if the ID is unknown. The result is valid until the next
    /// call.
    /// </summary>
    internal Visibility? GetVisibility(long id)
    {
        if (!units.TryGetValue(id, out Unit? unit))
            return null;
        CollectNearbyUnits(unit);
        visibility.InterestMe.Clear();
        visibility.MeInterest.Clear();
        foreach (Unit other in nearbyUnits)
        {
            if (other.WantsToSee(unit))
                visibility.InterestMe.Add(other.Id);
            if (unit.WantsToSee(other))
                visibility.MeInterest.Add(other.Id);
        }
        unit.VisibleUnits.Update(visibility.MeInterest, visibility.Added, visibility.Deleted);
        return visibility;
    }

    /// <summary>
    /// Returns the IDs of the units whose visibility changed since the last call. The list is valid until the next call.
    /// </summary>
    internal List<long> TakeChangedIds()
    {
        reportedIds.Clear();
        reportedIds.AddRange(changedIds);
        changedIds.Clear();
        period++;
        return reportedIds;
    }

    /// <summary>Collects the units that are near enough to see a unit or to be seen by it.</summary>
    void CollectNearbyUnits(Unit unit)
    {
        nearbyUnits.Clear();
        if (unit.IsGlobal)
        {
            foreach (Unit other in units.Values)
                if (other.IsPlaced)
                    nearbyUnits.Add(other);
        }
        else if (unit.IsPlaced)
        {
            grid.Collect(unit.Cell, except: Cell.None, nearbyUnits);
            nearbyUnits.AddRange(globalUnits);
        }
        nearbyUnits.Remove(unit);
    }

    /// <summary>
    /// Compares a unit with each collected unit, and marks both as changed if one of them wants to see the other.
    /// </summary>
    void MarkVisibilityChanges(Unit unit)
    {
        foreach (Unit other in nearbyUnits)
        {
            if (!unit.WantsToSee(other) && !other.WantsToSee(unit))
                continue;
            MarkChanged(unit);
            MarkChanged(other);
        }
    }

    void MarkChanged(Unit unit)
    {
        if (unit.LastChangedPeriod == period)
            return;
        unit.LastChangedPeriod = period;
        changedIds.Add(unit.Id);
    }
}
