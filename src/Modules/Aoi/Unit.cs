using Modules.Units;

namespace Modules.Aoi;

/// <summary>A unit on the map.</summary>
sealed class Unit(UnitConfig config)
{
    public readonly long Id = config.Id;
    public readonly bool IsGlobal = config.IsGlobal;
    readonly ulong mask = config.Mask;
    readonly ulong interestMask = config.InterestMask;

    /// <summary>Where it stands; <see cref="Cell.None"/> for a global unit and for one that has not been on the map yet.</summary>
    public Cell Cell = Cell.None;

    /// <summary>Its neighbours in the list of its cell.</summary>
    public Unit? Next,
        Previous;

    /// <summary>Whom it saw when a script last asked.</summary>
    public readonly Membership Seen = new();

    /// <summary>The last round of changes in which it was reported.</summary>
    public int ReportedIn;

    /// <summary>Whether it takes part at all.</summary>
    public bool IsPlaced => IsGlobal || Cell != Cell.None;

    public bool WantsToSee(Unit other) => (interestMask & other.mask) != 0;
}
