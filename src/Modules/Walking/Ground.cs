using Engine;
using Modules.VoskMath;

namespace Modules.Walking;

/// <summary>Distances and directions as walkers see them: heights do not count.</summary>
static class Ground
{
    /// <summary>Places closer together than this are one.</summary>
    public const float Near = 1e-5f;

    /// <summary>Beyond this, distances between places could become infinite.</summary>
    const float Farthest = 1e9f;

    /// <summary>
    /// Whether places from a file can be such: numbers, and not so large that distances become infinite. Searches would not end
    /// with others.
    /// </summary>
    public static bool ArePlaces(params ReadOnlySpan<Vector3> places)
    {
        foreach (Vector3 place in places)
            if (!(Math.Abs(place.x) + Math.Abs(place.y) + Math.Abs(place.z) < Farthest))
                return false;
        return true;
    }

    /// <summary>Per millisecond, from what a script gives per second. A negative speed, or what is no number, moves nobody.</summary>
    public static float Speed(float perSecond) => perSecond > 0f ? Math.Min(perSecond, Farthest) / 1000f : 0f;

    /// <summary>The milliseconds of a tick: time does not go back, whatever a script's clock does.</summary>
    public static float Time(long delta) => Math.Clamp(delta, 0, int.MaxValue);

    public static float Distance(Vector3 a, Vector3 b) => VectorMaths.Length2D(b - a);

    /// <summary>The direction from one place to another, zero where they are one.</summary>
    public static Vector3 Towards(Vector3 from, Vector3 to) => VectorMaths.NormalizedOrZero2D(to - from);

    /// <summary>Whether a step of some length reaches a place that is this far away.</summary>
    public static bool Reaches(float step, float distance) => distance < step || distance <= Near;
}
