namespace Modules.Aoi;

/// <summary>
/// The IDs of the units that see a unit (<see cref="InterestMe"/>) and of the units that it sees (<see cref="MeInterest"/>).
/// </summary>
sealed class Visibility
{
    public readonly List<long> InterestMe = [];
    public readonly List<long> MeInterest = [];

    /// <summary>The IDs that were added to and removed from <see cref="MeInterest"/> since the last query.</summary>
    public readonly List<long> Added = [],
        Deleted = [];
}
