namespace Modules.Walking;

/// <summary>The types of movement events. Scripts compare the numbers.</summary>
enum MoveType
{
    Moved = 1,
    Stopped = 2,

    /// <summary>A script has placed the unit at a position.</summary>
    Placed = 3,

    /// <summary>The unit has reached a point of its track. The subtype is the index of the point.</summary>
    ReachedTrackPoint = 4,

    Arrived = 5,
}
