using Engine;

namespace VoskEngine;

/// <summary>Updates the start or end position of a transition in each frame.</summary>
delegate void UpdateFunc(ref Vector3 position);

/// <summary>The start or the end of a camera transition.</summary>
[ScriptApi]
public struct CameraInfo
{
    public Vector3 position;
    public Quaternion rot;
    public float fov;
    public float Near;
    public float Far;
    internal UpdateFunc? updateFunc;
}

/// <summary>A transition between two camera views.</summary>
struct CameraLerpInfo
{
    internal CameraInfo cameraStart;
    internal CameraInfo cameraEnd;
    internal double timeStart;
    internal float duration;
    internal bool isPlaying;

    /// <summary>Whether the camera stays at the end of the transition.</summary>
    internal bool stayEnd;

    /// <summary>Whether the transition returns to the target, which the rig then follows again.</summary>
    internal bool backToAimMode;

    /// <summary>Gets the progress of the transition from 0 to 1, with a slow end.</summary>
    internal readonly float EasedProgress => 1f - MathF.Pow(GetRemaining(Time.time), 3f);

    /// <summary>
    /// Gets the fraction of the remaining distance that the camera covers in this frame. At 60 frames per second, it is
    /// approximately <see cref="EasedProgress"/>; the movement is independent of the frame rate.
    /// </summary>
    internal readonly float FrameFraction
    {
        get
        {
            var (previous, current) = (GetRemaining(Time.time - Time.deltaTime), GetRemaining(Time.time));
            return current == 0f ? 1f : 1f - MathF.Exp(180f * duration * (GetIntegral(current) - GetIntegral(previous)));

            // The integral of the logarithm of the remaining fraction.
            static float GetIntegral(float remaining) => remaining - remaining * MathF.Log(remaining);
        }
    }

    /// <summary>Returns the remaining fraction of the duration.</summary>
    readonly float GetRemaining(double time) => duration > 0f ? Mathf.Clamp01(1f - (float)((time - timeStart) / duration)) : 0f;
}
