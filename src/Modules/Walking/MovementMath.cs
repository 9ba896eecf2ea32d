using Engine;
using Modules.VoskMath;

namespace Modules.Walking;

/// <summary>Calculates distances, directions and speeds for units. Heights are ignored.</summary>
static class MovementMath
{
    /// <summary>The distance below which two positions count as the same.</summary>
    public const float PositionTolerance = 1e-5f;

    /// <summary>The limit for the coordinates of a position. Beyond it, distances could become infinite.</summary>
    const float MaxCoordinate = 1e9f;

    /// <summary>
    /// Returns whether positions from a file or a script are valid: their coordinates are numbers, and not so large that
    /// distances could become infinite. With other positions, a search would never end.
    /// </summary>
    public static bool AreValidPositions(params ReadOnlySpan<Vector3> positions)
    {
        foreach (Vector3 position in positions)
            if (!(Math.Abs(position.x) + Math.Abs(position.y) + Math.Abs(position.z) < MaxCoordinate))
                return false;
        return true;
    }

    /// <summary>
    /// Converts a speed per second to the distance per millisecond. Returns 0 if the speed is negative or not a number.
    /// </summary>
    public static float ToSpeedPerMillisecond(float perSecond) =>
        perSecond > 0f ? Math.Min(perSecond, MaxCoordinate) / 1000f : 0f;

    /// <summary>
    /// Returns the duration of a tick in milliseconds. It is never negative, even if a script's clock was set back.
    /// </summary>
    public static float ClampDeltaTime(long milliseconds) => Math.Clamp(milliseconds, 0, int.MaxValue);

    public static float Distance(Vector3 a, Vector3 b) => VectorMath.Length2D(b - a);

    /// <summary>Returns the direction from one position to another, or zero if they are the same.</summary>
    public static Vector3 GetDirection(Vector3 from, Vector3 to) => VectorMath.NormalizedOrZero2D(to - from);

    /// <summary>Returns whether a step is long enough to reach a position at the given distance.</summary>
    public static bool Reaches(float stepLength, float distance) => distance < stepLength || distance <= PositionTolerance;
}
