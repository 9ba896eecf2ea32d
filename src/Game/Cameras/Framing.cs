using Engine;

namespace VoskEngine;

/// <summary>Calculates the distance between a camera and an object that it frames.</summary>
static class Framing
{
    /// <summary>
    /// Returns the distance at which an object of the given height fills the view vertically. From above, the object appears
    /// shorter, so the height is corrected for the pitch. The correction is limited, because the distance would be infinite for a
    /// view from directly above.
    /// </summary>
    internal static float Distance(float height, float pitch, float fieldOfView)
    {
        float slant = MathF.Max(MathF.Abs(MathF.Cos(pitch * Mathf.Deg2Rad)), 0.1f);
        float width = MathF.Max(MathF.Tan(fieldOfView * 0.5f * Mathf.Deg2Rad), 0.001f);
        return height / slant * 0.5f / width;
    }

    /// <summary>Returns the pitch of a view direction in degrees.</summary>
    internal static float PitchOf(Vector3 direction) => Quaternion.LookRotation(direction).eulerAngles.x;
}
