using Engine;

namespace VoskEngine;

/// <summary>
/// Moves a position smoothly towards a moving target, independently of the frame rate. It assumes that the target has moved at a
/// constant speed since the last frame.
/// </summary>
struct TargetFollower
{
    Vector3? lastTarget;

    /// <summary>Returns the next position on the way to the target.</summary>
    /// <param name="decay">
    /// The frame time divided by the time constant. With a value of 1, 37% of the distance to a static target remains.
    /// </param>
    internal Vector3 Follow(Vector3 position, Vector3 target, float decay)
    {
        Vector3 previousTarget = lastTarget ?? target;
        lastTarget = target;
        if (!(decay > 0f))
            return position;
        float fraction = 1f - MathF.Exp(-decay);
        return position + (previousTarget - position) * fraction + (target - previousTarget) * (1f - fraction / decay);
    }

    /// <summary>Ignores the last movement of the target, for example after it was teleported.</summary>
    internal void Reset() => lastTarget = null;
}
