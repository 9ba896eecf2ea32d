namespace Modules.Aoi;

/// <summary>Who sees a unit and whom it sees, by id.</summary>
sealed class Sight
{
    public readonly List<long> InterestMe = [];
    public readonly List<long> MeInterest = [];

    /// <summary>Who came into <see cref="MeInterest"/> since the last look, and who left it.</summary>
    public readonly List<long> Added = [],
        Deleted = [];
}
