using Modules.Walking;

namespace Modules.TileMesh;

/// <summary>A speed with a constant acceleration.</summary>
/// <param name="speed">The initial speed per second. If it is negative, the object does not move at all.</param>
/// <param name="acceleration">The change of the speed per second.</param>
/// <param name="maxSpeed">The maximum speed per second. 0 means that there is no limit.</param>
struct AcceleratedSpeed(float speed, float acceleration, float maxSpeed)
{
    readonly float acceleration = speed >= 0f ? acceleration : 0f;
    float speed = MovementMath.ToSpeedPerMillisecond(speed);

    /// <summary>Gets whether the object has stopped and will not move any more.</summary>
    public readonly bool HasStopped => speed == 0f && !(acceleration > 0f);

    /// <summary>Advances the time. Returns the distance moved.</summary>
    public float Advance(float milliseconds)
    {
        float distance = speed * milliseconds,
            newSpeed = speed * 1000f + acceleration * milliseconds / 1000f;
        speed = MovementMath.ToSpeedPerMillisecond(maxSpeed > 0f ? Math.Min(newSpeed, maxSpeed) : newSpeed);
        return distance;
    }
}
