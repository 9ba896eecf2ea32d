using Engine;

namespace VoskEngine;

/// <summary>May rewrite the position of an end of a transition in each frame.</summary>
delegate void UpdateFunc(ref Vector3 position);

/// <summary>One end of a transition.</summary>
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

/// <summary>A transition from one view to another.</summary>
struct CameraLerpInfo
{
    internal CameraInfo cameraStart;
    internal CameraInfo cameraEnd;
    internal double timeStart;
    internal float duration;
    internal bool playing;

    /// <summary>The view stays at the end.</summary>
    internal bool stayEnd;

    /// <summary>The transition leads back to following.</summary>
    internal bool backToAimMode;

    /// <summary>How much of the way is done by now: it ends slowly.</summary>
    internal readonly float Eased => 1f - MathF.Pow(Left(Time.time), 3f);

    /// <summary>
    /// The part of what is left that is made up in this frame, where each sixtieth of a second makes up the eased part of it. That is
    /// quicker than the ease alone, and the same for frames of any length.
    /// </summary>
    internal readonly float MadeUp
    {
        get
        {
            var (before, now) = (Left(Time.time - Time.deltaTime), Left(Time.time));
            return now == 0f ? 1f : 1f - MathF.Exp(180f * duration * (Sum(now) - Sum(before)));

            // The integral of the logarithm of what the ease leaves.
            static float Sum(float left) => left - left * MathF.Log(left);
        }
    }

    /// <summary>How much of the time is left.</summary>
    readonly float Left(double time) => duration > 0f ? Mathf.Clamp01(1f - (float)((time - timeStart) / duration)) : 0f;
}
