using Modules.Units;

namespace Modules.Aoi;

/// <summary>A unit of an <see cref="AOI"/>: its masks and its cell on the map.</summary>
sealed class Unit(UnitConfig config)
{
    public readonly long Id = config.Id;
    public readonly bool IsGlobal = config.IsGlobal;
    readonly ulong mask = config.Mask;
    readonly ulong interestMask = config.InterestMask;

    /// <summary>
    /// The cell that contains the unit. It is <see cref="Cell.None"/> for global units and for units that have not entered the
    /// map yet.
    /// </summary>
    public Cell Cell = Cell.None;

    /// <summary>The neighboring units in the linked list of the cell.</summary>
    public Unit? Next,
        Previous;

    /// <summary>The IDs of the units that this unit saw at the last query.</summary>
    public readonly Membership VisibleUnits = new();

    /// <summary>The period of the <see cref="AOI"/> in which the unit was last marked as changed.</summary>
    public int LastChangedPeriod;

    /// <summary>Gets whether the unit can see other units and be seen, because it is global or on the map.</summary>
    public bool IsPlaced => IsGlobal || Cell != Cell.None;

    public bool WantsToSee(Unit other) => (interestMask & other.mask) != 0;
}
