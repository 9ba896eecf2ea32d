using Modules.Walking;

namespace Modules.TileMesh;

/// <summary>A speed with a constant acceleration.</summary>
/// <param name="speed">The initial speed per second. If it is negative, the object does not move at all.</param>
/// <param name="acceleration">The change of the speed per second.</param>
/// <param name="most">The maximum speed per second. 0 means that there is no limit.</param>
struct Pace(float speed, float acceleration, float most)
{
    readonly float acceleration = speed >= 0f ? acceleration : 0f;
    float speed = Ground.Speed(speed);

    /// <summary>Gets whether the object has stopped and will not move any more.</summary>
    public readonly bool IsOver => speed == 0f && !(acceleration > 0f);

    /// <summary>Advances the time. Returns the distance moved.</summary>
    public float Go(float milliseconds)
    {
        float distance = speed * milliseconds,
            next = speed * 1000f + acceleration * milliseconds / 1000f;
        speed = Ground.Speed(most > 0f ? Math.Min(next, most) : next);
        return distance;
    }
}
