using Engine;
using Engine.Tweens;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// The camera pose of a camera mode: the transform of its object and a field of view. The mode sets or animates these values, and
/// the camera manager applies them to the main camera.
/// </summary>
[ScriptApi]
public sealed class ModeVirtualCamera : Component
{
    public Tween? fovTweener;
    public float fieldOfView;
    public string? modeName;

    /// <summary>
    /// Whether the mode is a post mode. Its pose is then reset to the current pose of the camera in each frame.
    /// </summary>
    public bool isPostProcess;
    public CameraModeState cameraState;

    public override void Start()
    {
        if (HotFix.Replaces(167, this))
            return;
    }

    public void UpdateVirtualCamera(VirtualCamera virtualCamera)
    {
        if (HotFix.Replaces(168, this, virtualCamera))
            return;
        transform.SetPositionAndRotation(virtualCamera.position, virtualCamera.rotation);
        fieldOfView = virtualCamera.fieldOfView;
    }

    /// <summary>
    /// Moves the pose to a position. Running animations continue; stop them first with <see cref="KillTween"/>.
    /// </summary>
    public void SetTargetPos(
        Vector3 targetPos,
        float duration,
        Action? callback = null,
        Ease ease = Ease.Linear,
        bool unscale = false
    )
    {
        if (HotFix.Replaces(169, this, targetPos, duration, callback, ease, unscale))
            return;
        transform.TweenPosition(targetPos, duration, ease, unscale, callback);
    }

    /// <summary>Rotates the pose to the given Euler angles in degrees, in the shorter direction.</summary>
    public void SetTargetRot(
        Vector3 targetRot,
        float duration,
        Action? callback = null,
        Ease ease = Ease.Linear,
        bool unscale = false
    )
    {
        if (HotFix.Replaces(170, this, targetRot, duration, callback, ease, unscale))
            return;
        transform.TweenRotation(targetRot, duration, ease, unscale, callback);
    }

    public void SetTargetFov(float targetFov, float duration)
    {
        if (HotFix.Replaces(171, this, targetFov, duration))
            return;
        fovTweener?.Kill();
        fovTweener = this.TweenValue(() => fieldOfView, value => fieldOfView = value, targetFov, duration);
    }

    public void PauseTween()
    {
        if (HotFix.Replaces(172, this))
            return;
        transform.PauseTweens();
        fovTweener?.Pause();
    }

    public void ResumeTween()
    {
        if (HotFix.Replaces(173, this))
            return;
        transform.PlayTweens();
        fovTweener?.Play();
    }

    /// <summary>Stops all animations at their current values without calling their callbacks.</summary>
    public void KillTween()
    {
        if (HotFix.Replaces(174, this))
            return;
        transform.KillTweens();
        fovTweener?.Kill();
    }
}
