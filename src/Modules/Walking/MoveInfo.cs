using Engine;

namespace Modules.Walking;

/// <summary>A movement event, with the position of the unit at that time.</summary>
/// <param name="Version">
/// The number that the script has assigned to the order that caused the event, or 0 if there is none.
/// </param>
readonly record struct MoveInfo(
    long UnitId,
    MoveType Type,
    Vector3 Position,
    Vector3 Direction,
    long SubType = 0,
    long Version = 0
);
