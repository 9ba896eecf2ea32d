using Engine;

namespace VoskEngine;

/// <summary>
/// Makes up a part of the way to something that moves, the same part of it in a second whatever the frame rate: the target is taken
/// to have moved evenly since the last frame.
/// </summary>
struct Chase
{
    Vector3? last;

    /// <param name="decay">The frame's time, in units of the time in which all but a 2.7th of the way is made up.</param>
    internal Vector3 Follow(Vector3 position, Vector3 target, float decay)
    {
        Vector3 before = last ?? target;
        last = target;
        if (!(decay > 0f))
            return position;
        float share = 1f - MathF.Exp(-decay);
        return position + (before - position) * share + (target - before) * (1f - share / decay);
    }

    /// <summary>The target's last move is of no matter any more.</summary>
    internal void Forget() => last = null;
}
