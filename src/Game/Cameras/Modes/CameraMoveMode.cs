using Engine;
using Engine.Tweens;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// Moves the camera to a position and rotation and then ends. If the given field of view is 0, it does not change.
/// </summary>
[ScriptApi]
public sealed class CameraMoveMode(
    Vector3 targetPos,
    Vector3 targetEuler,
    float duration,
    Ease ease,
    bool unscale,
    float fov = 0f
) : BaseCameraMode
{
    public Vector3 _targetPos = targetPos;
    public Vector3 _targetRot = targetEuler;
    public float _duration = duration;
    public Ease _ease = ease;
    public bool _unScale = unscale;
    public float _targetFOV = fov;

    public override void Enter(VirtualCamera virtualCamera)
    {
        if (HotFix.Replaces(140, this, virtualCamera))
            return;
        base.Enter(virtualCamera);
        modeVirtualCamera!.KillTween();
        modeVirtualCamera.SetTargetPos(_targetPos, _duration, () => modeState = CameraModeState.Exit, _ease, _unScale);
        modeVirtualCamera.SetTargetRot(_targetRot, _duration, null, _ease, _unScale);
        if (_targetFOV != 0f)
            modeVirtualCamera.SetTargetFov(_targetFOV, _duration);
    }
}
