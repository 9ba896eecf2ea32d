using Engine;

namespace VoskEngine;

/// <summary>Calculates the distance between a camera and an object that it frames.</summary>
static class CameraFraming
{
    /// <summary>
    /// Returns the distance at which an object of the given height fills the view vertically, if the camera looks horizontally.
    /// The distance increases with the pitch, up to ten times for a view from directly above.
    /// </summary>
    internal static float GetDistance(float height, float pitch, float fieldOfView)
    {
        float heightFactor = MathF.Max(MathF.Abs(MathF.Cos(pitch * Mathf.Deg2Rad)), 0.1f);
        float halfViewHeight = MathF.Max(MathF.Tan(fieldOfView * 0.5f * Mathf.Deg2Rad), 0.001f);
        return height / heightFactor * 0.5f / halfViewHeight;
    }

    /// <summary>Returns the pitch of a view direction in degrees.</summary>
    internal static float GetPitch(Vector3 direction) => Quaternion.LookRotation(direction).eulerAngles.x;
}
