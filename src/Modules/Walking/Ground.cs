using Engine;
using Modules.VoskMath;

namespace Modules.Walking;

/// <summary>Calculates distances, directions and speeds for units. Heights are ignored.</summary>
static class Ground
{
    /// <summary>The distance below which two positions count as the same.</summary>
    public const float Near = 1e-5f;

    /// <summary>The limit for the coordinates of a position. Beyond it, distances could become infinite.</summary>
    const float Farthest = 1e9f;

    /// <summary>
    /// Returns whether positions from a file or a script are valid: their coordinates are numbers, and not so large that
    /// distances could become infinite. With other positions, a search would never end.
    /// </summary>
    public static bool ArePlaces(params ReadOnlySpan<Vector3> places)
    {
        foreach (Vector3 place in places)
            if (!(Math.Abs(place.x) + Math.Abs(place.y) + Math.Abs(place.z) < Farthest))
                return false;
        return true;
    }

    /// <summary>
    /// Converts a speed per second to the distance per millisecond. Returns 0 if the speed is negative or not a number.
    /// </summary>
    public static float Speed(float perSecond) => perSecond > 0f ? Math.Min(perSecond, Farthest) / 1000f : 0f;

    /// <summary>
    /// Returns the duration of a tick in milliseconds. It is never negative, even if a script's clock was set back.
    /// </summary>
    public static float Time(long delta) => Math.Clamp(delta, 0, int.MaxValue);

    public static float Distance(Vector3 a, Vector3 b) => VectorMaths.Length2D(b - a);

    /// <summary>Returns the direction from one position to another, or zero if they are the same.</summary>
    public static Vector3 Towards(Vector3 from, Vector3 to) => VectorMaths.NormalizedOrZero2D(to - from);

    /// <summary>Returns whether a step reaches a position at a distance.</summary>
    public static bool Reaches(float step, float distance) => distance < step || distance <= Near;
}
