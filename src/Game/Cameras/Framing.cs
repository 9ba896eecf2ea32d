using Engine;

namespace VoskEngine;

/// <summary>How far away a camera has to be.</summary>
static class Framing
{
    /// <summary>
    /// The distance from which something of a height fills the picture from bottom to top. Seen from above it lies slanted, so the
    /// camera stands back; from straight above that would have no end.
    /// </summary>
    internal static float Distance(float height, float pitch, float fieldOfView)
    {
        float slant = MathF.Max(MathF.Abs(MathF.Cos(pitch * Mathf.Deg2Rad)), 0.1f);
        float width = MathF.Max(MathF.Tan(fieldOfView * 0.5f * Mathf.Deg2Rad), 0.001f);
        return height / slant * 0.5f / width;
    }

    /// <summary>The pitch of a view along a direction.</summary>
    internal static float PitchOf(Vector3 direction) => Quaternion.LookRotation(direction).eulerAngles.x;
}
