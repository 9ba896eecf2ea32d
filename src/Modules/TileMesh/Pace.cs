using Modules.Walking;

namespace Modules.TileMesh;

/// <summary>A speed that grows.</summary>
/// <param name="speed">Per second, at the start. A negative one stays at rest.</param>
/// <param name="acceleration">What it grows by each second.</param>
/// <param name="most">What it grows to; 0 for no end.</param>
struct Pace(float speed, float acceleration, float most)
{
    readonly float acceleration = speed >= 0f ? acceleration : 0f;
    float speed = Ground.Speed(speed);

    /// <summary>Whether it stands and will not move any more.</summary>
    public readonly bool IsOver => speed == 0f && !(acceleration > 0f);

    /// <summary>How far it goes in a time.</summary>
    public float Go(float milliseconds)
    {
        float distance = speed * milliseconds,
            next = speed * 1000f + acceleration * milliseconds / 1000f;
        speed = Ground.Speed(most > 0f ? Math.Min(next, most) : next);
        return distance;
    }
}
