using Engine;

namespace Modules.Walking;

/// <summary>A movement event, with the unit's place at that moment.</summary>
/// <param name="Version">The number that a script gave to the order behind the event, where it can give one.</param>
readonly record struct MoveInfo(
    long UnitId,
    MoveType Type,
    Vector3 Position,
    Vector3 Direction,
    long SubType = 0,
    long Version = 0
);
