namespace Modules.Walking;

/// <summary>What has happened to a unit. Scripts compare the numbers.</summary>
enum MoveType
{
    Moved = 1,
    Stopped = 2,

    /// <summary>A script has put the unit somewhere.</summary>
    Placed = 3,

    /// <summary>The sub type is the index of the track's point.</summary>
    ReachedTrackPoint = 4,

    Arrived = 5,
}
